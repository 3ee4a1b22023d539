/** As part of a tool's content; under a new `key` the content is another one, and is read from its beginning. */
export const ContentStart = () => <span ref={scrollToStart} hidden />;

const scrollToStart = (mark: Element | null): void => mark?.closest('.tk-tool__scroll')?.scrollTo(0, 0);
