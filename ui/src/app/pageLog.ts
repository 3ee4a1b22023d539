import type { DebugLogEntry } from '../../../contract/index.ts';

export type PageLog = (message: string, details?: Record<string, unknown>, level?: DebugLogEntry['level']) => void;

/** Logs to the console of the page and, in development, also to the host's. */
export const createPageLog =
  (scope: string): PageLog =>
  (message, details = {}, level = 'log') => {
    // Of an object, the browser would only report the beginning and the end of each text to the host's log.
    console[level](`[${scope}]`, message, JSON.stringify(details));
    globalThis.desktopBridge?.debugLog?.({ scope, level, message, details });
  };
