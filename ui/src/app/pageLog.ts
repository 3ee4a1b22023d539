import type { DebugLogEntry } from '../../../contract/index.ts';

export type PageLog = (message: string, details?: Record<string, unknown>, level?: DebugLogEntry['level']) => void;

/** Logs to the console of the page and, in development, also to the host's. */
export const createPageLog =
  (scope: string): PageLog =>
  (message, details = {}, level = 'log') => {
    console[level](`[${scope}]`, message, details);
    globalThis.desktopBridge?.debugLog?.({ scope, level, message, details });
  };
