/** Things on their way to a tool's screen, from outside the client or from another tool. */
import { createStore, useStore } from '../store.ts';

export interface HandOff {
  value: string;
  id: number;
}

/** One thing waits at a time; a newer one takes its place. */
function createHandOff() {
  const slot = createStore<HandOff | null>(null);
  let lastId = 0;
  return {
    request(value: string) {
      if (value.trim()) slot.setState({ value: value.trim(), id: ++lastId });
    },
    /** The screen has taken it; one that has come since stays. */
    take(id: number) {
      if (slot.getState()?.id === id) slot.setState(null);
    },
    usePending: () => useStore(slot),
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
