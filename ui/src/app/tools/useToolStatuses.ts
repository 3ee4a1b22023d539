import { useCallback, useState } from 'react';
import { delay } from '../clock.ts';
import { createEntryStore, type EntryToolId } from './entries/entryStore.ts';
import { fetchPcScanStatus, type PcScanStatus } from './pc-scan/pcScanRequests.ts';
import {
  fetchProtectionCategories,
  fetchProtectionStats,
  REALTIME_PROTECTION_FEATURE,
} from './protection-rules/protectionRulesRequests.ts';
import type { Answer, ToolStatuses } from './toolStatus.ts';
import { useWhileSeen } from './useWhileSeen.ts';

const SCAN_POLL_MS = 5000;

type Report<T> = (answer: Answer<T>) => void;

const readOnce =
  <T>(load: () => Promise<T>) =>
  (report: Report<T>) =>
    void load().then(report, () => report({ error: true }));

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

async function followScan(report: Report<PcScanStatus>, stopped: AbortSignal): Promise<void> {
  while (!stopped.aborted) {
    const status = await fetchPcScanStatus().catch(() => null);
    report(status ?? { error: true });
    if (status?.state !== 'running') return;
    await delay(SCAN_POLL_MS);
  }
}

type Source<Status> = (report: (status: NonNullable<Status>) => void, stopped: AbortSignal) => void;

const SOURCES: { [K in keyof ToolStatuses]-?: Source<ToolStatuses[K]> } = {
  'password-vault': countEntries('password-vault'),
  'secure-notes': countEntries('secure-notes'),
  'protection-rules': readOnce(readProtection),
  'protection-stats': readOnce(fetchProtectionStats),
  'pc-scan': followScan,
};

/** Each status appears as soon as it is known. Tool windows may change it, so it is read again when the user returns. */
export function useToolStatuses(): ToolStatuses {
  const [statuses, setStatuses] = useState<ToolStatuses>({});
  const watch = useCallback(() => {
    const stopped = new AbortController();
    for (const [key, begin] of Object.entries(SOURCES)) {
      const report = (status: object) =>
        stopped.signal.aborted || setStatuses((before) => ({ ...before, [key]: status }));
      begin(report, stopped.signal);
    }
    return () => stopped.abort();
  }, []);
  useWhileSeen(watch);
  return statuses;
}
