/** Things on their way to a tool's screen, from outside the client or from another tool. */
import { useEffect, useEffectEvent } from 'react';
import { createStore, useStore } from '../store.ts';

/** One thing waits at a time; a newer one takes its place. */
function createHandOff() {
  const slot = createStore<{ value: string } | null>(null);
  return {
    request(value: string) {
      if (value.trim()) slot.setState({ value: value.trim() });
    },
    /** Gives the screen what has come, and what comes while it is open, as soon as it is ready. */
    useArrival(take: (value: string) => void, isReady = true) {
      const pending = useStore(slot);
      const takePending = useEffectEvent(() => {
        if (!pending) return;
        // One that has come since then stays.
        if (slot.getState() === pending) slot.setState(null);
        take(pending.value);
      });
      useEffect(() => {
        if (pending && isReady) takePending();
      }, [pending, isReady]);
    },
  };
}

/** For the link inspector. */
export const linkHandOff = createHandOff();
/** The host of a site for the TLS inspector. */
export const tlsHandOff = createHandOff();
/** The path of a file for file encryption. */
export const fileHandOff = createHandOff();

export const requestLinkInspection = linkHandOff.request;
export const requestTlsInspection = tlsHandOff.request;
export const requestFileEncryption = fileHandOff.request;
