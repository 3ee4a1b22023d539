interface DeliveryQueue {
  /** Sends immediately if the page is listening, or else as soon as it is. */
  deliver(send: () => void): void;
  pageListens(): void;
  /** The page loads, or shows something that cannot take deliveries. */
  pagePauses(): void;
}

/** Holds what the main window's page must not miss until it listens. */
export function createDeliveryQueue(): DeliveryQueue {
  let listening = false;
  const held: (() => void)[] = [];
  return {
    deliver(send) {
      if (listening) send();
      else held.push(send);
    },
    pageListens() {
      listening = true;
      for (const send of held.splice(0)) send();
    },
    pagePauses() {
      listening = false;
    },
  };
}
