/** Tells the host how many messages of the session were processed. With 0, it only tells that the page is listening. */
export const tellFramesTaken = (sessionId: string, count: number): void =>
  globalThis.desktopBridge?.send?.('session-frames-taken', { sessionId, count });
