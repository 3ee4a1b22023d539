/** The part of the window that scrolls, or null if everything fits. */
export const scrollingPage = (): HTMLElement | null =>
  [...document.querySelectorAll<HTMLElement>('.q-page, .tk-tool__scroll')].find(
    ({ scrollHeight, clientHeight }) => scrollHeight > clientHeight,
  ) ?? null;

/** For lists with a new order or another search, whose first rows matter most. */
export function showStart(): void {
  const page = scrollingPage();
  if (page) page.scrollTop = 0;
}
