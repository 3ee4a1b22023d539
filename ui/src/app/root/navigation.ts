/** Where the main window is: its route, the page asked for, and the navigation item last used. */
import {
  DEFAULT_PAGE,
  isNavPage,
  type NavPage,
  navigateTo,
  type PageKey,
  parseRoute,
  ROUTES,
  type Route,
} from '../routes.ts';
import { createStore, type Readable } from '../store.ts';

export interface Place {
  route: Route;
  /** The page asked for; the account gate may show another. */
  page: PageKey;
  lastNavPage: NavPage;
}

export interface Navigation extends Readable<Place> {
  /** Moves the window there; the page counts only among the app's pages. */
  go(route: Route, page?: PageKey): void;
  showPage(page: PageKey): void;
  /** Takes over what the address says now. */
  followAddress(): void;
}

export function createNavigation(): Navigation {
  const { route, page } = parseRoute(window.location.hash);
  const place = createStore<Place>({
    route: route === ROUTES.ACCOUNTS ? ROUTES.BOOT : route,
    page,
    lastNavPage: isNavPage(page) ? page : DEFAULT_PAGE,
  });

  const move = (change: Partial<Place>) => {
    const before = place.getState();
    const next = { ...before, ...change };
    if (isNavPage(next.page)) next.lastNavPage = next.page;
    if (next.route !== before.route || next.page !== before.page) place.setState(next);
  };
  const followAddress = () => {
    const address = parseRoute(window.location.hash);
    move(address.route === ROUTES.BOOT ? { route: address.route } : address);
  };

  return {
    getState: place.getState,
    subscribe: place.subscribe,
    go(target, targetPage) {
      navigateTo(target, targetPage);
      followAddress();
    },
    showPage: (shown) => move({ page: shown }),
    followAddress,
  };
}
