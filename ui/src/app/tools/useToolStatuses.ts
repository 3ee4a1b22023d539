import { useEffect, useState } from 'react';
import { createEntryStore, type EntryToolId } from './entries/entryStore.ts';
import { fetchPcScanStatus } from './pc-scan/pcScanRequests.ts';
import {
  fetchProtectionCategories,
  fetchProtectionStats,
  REALTIME_PROTECTION_FEATURE,
} from './protection-rules/protectionRulesRequests.ts';
import type { ToolStatuses } from './toolStatus.ts';

async function countEntries(toolId: EntryToolId) {
  const entries = createEntryStore(toolId);
  if (!(await entries.load())) throw new Error('Nobody could say.');
  return { count: entries.getState()?.length ?? 0 };
}

async function readProtection() {
  const { enrolled, features } = await fetchProtectionCategories();
  return { enrolled, on: features.find(({ id }) => id === REALTIME_PROTECTION_FEATURE)?.enabled ?? true };
}

const LOADS: { [K in keyof ToolStatuses]-?: () => Promise<ToolStatuses[K]> } = {
  'password-vault': () => countEntries('password-vault'),
  'secure-notes': () => countEntries('secure-notes'),
  'protection-rules': readProtection,
  'protection-stats': fetchProtectionStats,
  'pc-scan': fetchPcScanStatus,
};

/** What the backend says of the tools, each answer as it comes. */
export function useToolStatuses(): ToolStatuses {
  const [statuses, setStatuses] = useState<ToolStatuses>({});
  useEffect(() => {
    let isGone = false;
    for (const [key, load] of Object.entries(LOADS)) {
      const adopt = (status: object | undefined) => isGone || setStatuses((before) => ({ ...before, [key]: status }));
      load().then(adopt, () => adopt({ error: true }));
    }
    return () => {
      isGone = true;
    };
  }, []);
  return statuses;
}
