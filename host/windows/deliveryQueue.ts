export interface DeliveryQueue {
  /** Sends immediately if the page is listening, or else as soon as it is. */
  deliver(send: () => void): void;
  pageListens(): void;
  pageLoads(): void;
}

/**
 * Requests from outside, such as a link to inspect or a click in the tray, may arrive before the main window's page
 * listens. Often they are the reason why the client was started.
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
