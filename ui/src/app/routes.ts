/** The routes and pages of the main window, which are in the hash of its address. */
export const ROUTES = {
  ACCOUNTS: '#/accounts',
  BOOT: '#/boot',
  APP: '#/app',
  AUTH_PENDING: '#/auth/pending',
  WIDGET: '#/widget',
} as const;
/** A route of the main window. */
export type Route = Exclude<(typeof ROUTES)[keyof typeof ROUTES], typeof ROUTES.WIDGET>;

/** The items of the navigation bar, in order. Ctrl+1 selects the first one. */
export const NAV_ITEMS = [
  { key: 'home', labelKey: 'nav.home' },
  { key: 'security', labelKey: 'nav.security' },
  { key: 'network', labelKey: 'nav.network' },
  { key: 'widgets', labelKey: 'nav.widgets' },
  { key: 'settings', labelKey: 'nav.settings' },
] as const;
export type NavPage = (typeof NAV_ITEMS)[number]['key'];

/** All pages, also those without an item. */
export const NAMED_PAGES = [
  ...NAV_ITEMS,
  { key: 'files', labelKey: 'nav.files' },
  { key: 'notifications', labelKey: 'common.notifications' },
  { key: 'profile', labelKey: 'shell.profiles.title' },
] as const;
export const KNOWN_PAGES = NAMED_PAGES.map(({ key }) => key);
export type PageKey = (typeof KNOWN_PAGES)[number];

export const DEFAULT_PAGE = 'home';
export const NETWORK_PAGE = 'network';

export const normalizePage = (page: unknown): PageKey => KNOWN_PAGES.find((known) => known === page) ?? DEFAULT_PAGE;

export const isNavPage = (page: unknown): page is NavPage => NAV_ITEMS.some((item) => item.key === page);

/** The navigation item that is highlighted on a page. */
export function navPageFor(page: string, lastNavPage: string): NavPage {
  if (isNavPage(page)) return page;
  if (page === 'files' || page === 'profile') return NETWORK_PAGE;
  return isNavPage(lastNavPage) ? lastNavPage : DEFAULT_PAGE;
}

export function normalizeRoute(hash: string): Route {
  if (hash === ROUTES.ACCOUNTS || hash === ROUTES.AUTH_PENDING) return hash;
  return hash === ROUTES.APP || hash.startsWith(`${ROUTES.APP}/`) ? ROUTES.APP : ROUTES.BOOT;
}

export function parseRoute(hash: string): { route: Route; page: PageKey } {
  const route = normalizeRoute(hash);
  if (route === ROUTES.APP) return { route, page: normalizePage(hash.split('/')[2]) };
  return { route, page: route === ROUTES.BOOT ? DEFAULT_PAGE : NETWORK_PAGE };
}

/** Opens a route of the main window, unless it is already open. */
export function navigateTo(route: Route, page: string = DEFAULT_PAGE): void {
  const target = route === ROUTES.APP ? `${ROUTES.APP}/${normalizePage(page)}` : route;
  if (window.location.hash !== target) window.location.hash = target;
}
