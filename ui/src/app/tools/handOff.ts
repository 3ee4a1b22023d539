/** Passes links, hosts and files to the screen of a tool, from outside the client or from another tool. */
import { useEffect, useEffectEvent } from 'react';
import { createStore, useStore } from '../store.ts';

/** Keeps the latest requested value until the screen takes it. */
function createHandOff() {
  const slot = createStore<{ value: string } | null>(null);
  return {
    request(value: string) {
      if (value.trim()) slot.setState({ value: value.trim() });
    },
    /** Calls `take` with each value that was requested before or while the screen is open, once the screen is ready. */
    useArrival(take: (value: string) => void, isReady = true) {
      const pending = useStore(slot);
      const takePending = useEffectEvent(() => {
        if (!pending) return;
        // Keep a newer value.
        if (slot.getState() === pending) slot.setState(null);
        take(pending.value);
      });
      useEffect(() => {
        if (pending && isReady) takePending();
      }, [pending, isReady]);
    },
  };
}

/** Links for the link inspector. */
export const linkHandOff = createHandOff();
/** Host names for the TLS inspector. */
export const tlsHandOff = createHandOff();
/** File paths for file encryption. */
export const fileHandOff = createHandOff();

export const requestLinkInspection = linkHandOff.request;
export const requestTlsInspection = tlsHandOff.request;
export const requestFileEncryption = fileHandOff.request;
