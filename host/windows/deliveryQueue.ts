export interface DeliveryQueue {
  /** Sends at once while the page listens; holds it until then otherwise. */
  deliver(send: () => void): void;
  pageListens(): void;
  pageLoads(): void;
}

/**
 * Requests from outside the main window's page (a link to inspect, a tray click) may come while it still starts,
 * often because they started the client. A page that does not listen yet would miss them.
 */
export function createDeliveryQueue(onPageListens: () => void): DeliveryQueue {
  let listening = false;
  const held: (() => void)[] = [];
  return {
    deliver(send) {
      if (listening) send();
      else held.push(send);
    },
    pageListens() {
      if (listening) return;
      listening = true;
      for (const send of held.splice(0)) send();
      onPageListens();
    },
    pageLoads() {
      listening = false;
    },
  };
}
