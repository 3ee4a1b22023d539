/** Tells the host that so many messages of the session are done with; 0 says that this page has begun to listen. */
export const tellFramesTaken = (sessionId: string, count: number): void =>
  globalThis.desktopBridge?.send?.('session-frames-taken', { sessionId, count });
