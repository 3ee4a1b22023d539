/** The route and page of the main window. */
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
  /** The requested page. The account gate may show another one. */
  page: PageKey;
  lastNavPage: NavPage;
}

export interface Navigation extends Readable<Place> {
  /** Changes the address. The page only matters for the route `APP`. */
  go(route: Route, page?: PageKey): void;
  showPage(page: PageKey): void;
  /** Adopts the route and page of the address. */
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
