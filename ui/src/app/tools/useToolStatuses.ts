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

type Tell<T> = (answer: Answer<T>) => void;

const readOnce =
  <T>(load: () => Promise<T>) =>
  (tell: Tell<T>) =>
    void load().then(tell, () => tell({ error: true }));

const countEntries = (toolId: EntryToolId) => (tell: Tell<{ count: number }>, seen: AbortSignal) => {
  const entries = createEntryStore(toolId);
  entries.subscribe(() => tell({ count: entries.getState()?.length ?? 0 }));
  void entries.load().then((isKnown) => isKnown || tell({ error: true }));
  seen.addEventListener('abort', entries.follow());
};

async function readProtection() {
  const { enrolled, features } = await fetchProtectionCategories();
  return { enrolled, on: features.find(({ id }) => id === REALTIME_PROTECTION_FEATURE)?.enabled ?? true };
}

async function followScan(tell: Tell<PcScanStatus>, seen: AbortSignal): Promise<void> {
  while (!seen.aborted) {
    const status = await fetchPcScanStatus().catch(() => null);
    tell(status ?? { error: true });
    if (status?.state !== 'running') return;
    await delay(SCAN_POLL_MS);
  }
}

type Source<Status> = (tell: (status: NonNullable<Status>) => void, seen: AbortSignal) => void;

const SOURCES: { [K in keyof ToolStatuses]-?: Source<ToolStatuses[K]> } = {
  'password-vault': countEntries('password-vault'),
  'secure-notes': countEntries('secure-notes'),
  'protection-rules': readOnce(readProtection),
  'protection-stats': readOnce(fetchProtectionStats),
  'pc-scan': followScan,
};

/** What the backend says of the tools, each answer as it comes. A tool in a window of its own may change it meanwhile. */
export function useToolStatuses(): ToolStatuses {
  const [statuses, setStatuses] = useState<ToolStatuses>({});
  const watch = useCallback(() => {
    const seen = new AbortController();
    for (const [key, begin] of Object.entries(SOURCES)) {
      const tell = (status: object) => seen.signal.aborted || setStatuses((before) => ({ ...before, [key]: status }));
      begin(tell, seen.signal);
    }
    return () => seen.abort();
  }, []);
  useWhileSeen(watch);
  return statuses;
}
