/** Scrolls a tool's content to the top whenever the `key` of this element changes. */
export const ContentStart = () => <span ref={scrollToStart} hidden />;

const scrollToStart = (mark: Element | null): void => mark?.closest('.tk-tool__scroll')?.scrollTo(0, 0);
