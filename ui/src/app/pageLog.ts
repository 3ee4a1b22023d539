import type { DebugLogEntry } from '../../../contract/index.ts';

export type PageLog = (message: string, details?: Record<string, unknown>, level?: DebugLogEntry['level']) => void;

/** Diagnostics of one part of the pages: to the page's console, and to the host's in a development build. */
export const createPageLog =
  (scope: string): PageLog =>
  (message, details = {}, level = 'log') => {
    console[level](`[${scope}]`, message, details);
    globalThis.desktopBridge?.debugLog?.({ scope, level, message, details });
  };
