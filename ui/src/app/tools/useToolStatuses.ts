import { useCallback, useState } from 'react';
import { delay } from '../clock.ts';
import { createEntryStore, type EntryToolId } from './entries/entryStore.ts';
import { fetchPcScanStatus } from './pc-scan/pcScanRequests.ts';
import {
  fetchProtectionCategories,
  fetchProtectionStats,
  REALTIME_PROTECTION_FEATURE,
} from './protection-rules/protectionRulesRequests.ts';
import type { Answer, ToolStatuses } from './toolStatus.ts';
import { useWhileSeen } from './useWhileSeen.ts';

const SCAN_POLL_MS = 5000;
/** The backend may only have needed a moment, for example to start again. */
const RETRY_MS = 20_000;

type Report<T> = (answer: Answer<T>) => void;

/** Reads the status until it is known and final. */
const follow =
  <T>(load: () => Promise<T>, isFinal: (status: T) => boolean = () => true) =>
  async (report: Report<T>, stopped: AbortSignal) => {
    while (!stopped.aborted) {
      const status = await load().catch(() => null);
      report(status ?? { error: true });
      if (status && isFinal(status)) return;
      await delay(status ? SCAN_POLL_MS : RETRY_MS);
    }
  };

const countEntries = (toolId: EntryToolId) => (report: Report<{ count: number }>, stopped: AbortSignal) => {
  const store = createEntryStore(toolId);
  const reportCount = () => {
    const { entries, isComplete } = store.getState();
    if (isComplete) report({ count: entries.length });
    return isComplete;
  };
  store.subscribe(reportCount);
  void store.load().then(() => reportCount() || report({ error: true }));
  stopped.addEventListener('abort', store.follow());
};

async function readProtection() {
  const { enrolled, features } = await fetchProtectionCategories();
  return { enrolled, on: features.find(({ id }) => id === REALTIME_PROTECTION_FEATURE)?.enabled ?? true };
}

type Source<Status> = (report: (status: NonNullable<Status>) => void, stopped: AbortSignal) => void;

const SOURCES: { [K in keyof ToolStatuses]-?: Source<ToolStatuses[K]> } = {
  'password-vault': countEntries('password-vault'),
  'secure-notes': countEntries('secure-notes'),
  'protection-rules': follow(readProtection),
  'protection-stats': follow(fetchProtectionStats),
  'pc-scan': follow(fetchPcScanStatus, ({ state }) => state !== 'running'),
};

/**
 * Each status appears as soon as it is known. Tool windows may change it, so it is read again when the user returns.
 * A page that knows the running scan passes its id, and so shows at once that it has begun or ended.
 */
export function useToolStatuses(scanRunId?: string): ToolStatuses {
  const [statuses, setStatuses] = useState<ToolStatuses>({});
  // biome-ignore lint/correctness/useExhaustiveDependencies: the statuses are read again when a scan begins or ends
  const watch = useCallback(() => {
    const stopped = new AbortController();
    for (const [key, begin] of Object.entries(SOURCES)) {
      const report = (status: object) =>
        stopped.signal.aborted || setStatuses((before) => ({ ...before, [key]: status }));
      begin(report, stopped.signal);
    }
    return () => stopped.abort();
  }, [scanRunId]);
  useWhileSeen(watch);
  return statuses;
}
