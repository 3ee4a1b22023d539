/**
 * The file transfers of this computer, by account. They are only in the page's storage, so they can be shown without a
 * connection. Every function reads the storage again, so there is no copy in memory that could be outdated.
 */
import { useMemo, useSyncExternalStore } from 'react';
import type { AccountIdentity } from '../accounts/accounts.ts';
import { plainText } from '../plainText.ts';
import { asRecord } from '../requests.ts';
import { localStore, readJson } from '../storage.ts';
import { endAll } from '../store.ts';

export const TRANSFER_HISTORY_KEY = 'vxr.files.history.v1';
export const TRANSFER_HISTORY_CHANGED_EVENT = 'vxr-transfer-history-changed';
const MAX_TRANSFER_RECORDS = 200;
/** The others are only counted: a file can have thousands of recipients, and all features share the page's storage. */
const MAX_RECORDED_PEERS = 20;
const RECENT_TRANSFER_PEERS = 5;

const KINDS = ['drive', 'sent', 'received'] as const;
const OUTCOMES = ['success', 'failed', 'cancelled', 'refused'] as const;
export type TransferKind = (typeof KINDS)[number];
export type TransferOutcome = (typeof OUTCOMES)[number];

export interface TransferPeer {
  name: string;
  /** A device's common name, or "group:" and a group's name. */
  id: string;
}

export interface TransferRecord {
  id: string;
  kind: TransferKind;
  outcome: TransferOutcome;
  fileName: string;
  /** In bytes; null if it is unknown. */
  fileSize: number | null;
  peers: TransferPeer[];
  /** How many peers there were in addition. */
  morePeers: number;
  /** When the transfer ended. */
  at: number;
  /** Why the transfer did not succeed, as a text for the user. */
  detail: string;
  /** Where a received file was saved. */
  savedPath: string;
}

export type NewTransferRecord = Omit<TransferRecord, 'id' | 'savedPath' | 'morePeers'> & { savedPath?: string };

/** Empty for an account without an e-mail address and a device, which has no history. */
export function transferAccountKey(account: AccountIdentity | null): string {
  const { email, companyName, company_name, deviceId, device_id } = account ?? {};
  const parts = [email, companyName ?? company_name, deviceId ?? device_id].map((part) =>
    plainText(part).toLowerCase(),
  );
  return parts[0] || parts[2] ? parts.join('|') : '';
}

function normalizeTransferPeer(value: unknown): TransferPeer[] {
  const { name, id } = typeof value === 'string' ? { name: value, id: '' } : (asRecord(value) ?? {});
  const peer = { name: plainText(name) || plainText(id), id: plainText(id) };
  return peer.name ? [peer] : [];
}

/** Null if the value is not a valid record. The storage could contain anything. */
function normalizeTransferRecord(value: unknown): TransferRecord | null {
  const fields = asRecord(value) ?? {};
  const kind = KINDS.find((known) => known === plainText(fields.kind));
  const outcome = OUTCOMES.find((known) => known === plainText(fields.outcome));
  const fileName = plainText(fields.fileName);
  if (!kind || !outcome || !fileName) return null;
  const fileSize = Number(plainText(fields.fileSize) || Number.NaN);
  const at = Number(fields.at);
  const time = Number.isFinite(at) && at > 0 ? at : Date.now();
  const peers = Array.isArray(fields.peers) ? fields.peers.flatMap(normalizeTransferPeer) : [];
  return {
    id: plainText(fields.id) || `${time}-${crypto.randomUUID().slice(0, 8)}`,
    kind,
    outcome,
    fileName,
    fileSize: fileSize >= 0 && Number.isFinite(fileSize) ? fileSize : null,
    peers: peers.slice(0, MAX_RECORDED_PEERS),
    morePeers: (Number(fields.morePeers) || 0) + Math.max(0, peers.length - MAX_RECORDED_PEERS),
    at: time,
    detail: plainText(fields.detail),
    savedPath: plainText(fields.savedPath),
  };
}

const readTransferStore = (): Record<string, unknown> => asRecord(readJson(localStore, TRANSFER_HISTORY_KEY)) ?? {};
const listIn = (store: Record<string, unknown>, accountKey: string): unknown[] => {
  const list = Object.hasOwn(store, accountKey) ? store[accountKey] : null;
  return Array.isArray(list) ? list : [];
};

function writeTransferStore(store: Record<string, unknown>): void {
  const text = JSON.stringify(store);
  localStore.write(TRANSFER_HISTORY_KEY, text);
  // If the storage is full, it keeps the old text.
  if (localStore.read(TRANSFER_HISTORY_KEY) === text) window.dispatchEvent(new Event(TRANSFER_HISTORY_CHANGED_EVENT));
}

export const readTransferHistory = (accountKey: string): TransferRecord[] =>
  accountKey ? listIn(readTransferStore(), accountKey).flatMap((entry) => normalizeTransferRecord(entry) ?? []) : [];

/** Returns the id of the new record. */
export function addTransferRecord(accountKey: string, record: NewTransferRecord): string {
  const added = normalizeTransferRecord({ ...record, id: '' });
  if (!accountKey || !added) return '';
  const store = readTransferStore();
  const list = [added, ...listIn(store, accountKey)].slice(0, MAX_TRANSFER_RECORDS);
  writeTransferStore({ ...store, [accountKey]: list });
  return added.id;
}

export function updateTransferRecord(accountKey: string, id: string, changes: Partial<TransferRecord>): void {
  const store = readTransferStore();
  const list = listIn(store, accountKey);
  const at = list.findIndex((entry) => asRecord(entry)?.id === id);
  const changed = normalizeTransferRecord({ ...asRecord(list[at]), ...changes, id });
  if (at >= 0 && changed) writeTransferStore({ ...store, [accountKey]: list.with(at, changed) });
}

/** Also called when an account is removed from this computer. */
export function clearTransferHistory(accountKey: string): void {
  const { [accountKey]: cleared, ...others } = readTransferStore();
  if (accountKey && cleared !== undefined) writeTransferStore(others);
}

/** The people in the last successful transfers of this kind, the latest first. */
export function recentTransferPeers(
  records: readonly TransferRecord[],
  kind: TransferKind,
  limit = RECENT_TRANSFER_PEERS,
): TransferPeer[] {
  const found = new Map<string, TransferPeer>();
  for (const peer of records.flatMap((record) =>
    record.kind === kind && record.outcome === 'success' ? record.peers : [],
  )) {
    const identity = (peer.id || peer.name).toLowerCase();
    if (!found.has(identity)) found.set(identity, peer);
    if (found.size === limit) break;
  }
  return [...found.values()];
}

/** The account's history. Re-renders when it changes. */
export function useTransferHistory(accountKey: string): TransferRecord[] {
  const stored = useSyncExternalStore(subscribeToHistory, readStoredText);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it has to be read again when the stored text has changed
  return useMemo(() => readTransferHistory(accountKey), [accountKey, stored]);
}

const readStoredText = () => localStore.read(TRANSFER_HISTORY_KEY);

function subscribeToHistory(listener: () => void): () => void {
  const listen = (event: string) => {
    window.addEventListener(event, listener);
    return () => window.removeEventListener(event, listener);
  };
  return endAll([listen(TRANSFER_HISTORY_CHANGED_EVENT), listen('storage')]);
}
