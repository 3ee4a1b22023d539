/** The entries of the password vault, and how they are displayed. */
import type { TFunction } from 'i18next';
import { shownName } from '../../../../../contract/index.ts';
import { asText } from '../../requests.ts';
import { cutText, timeOf } from '../entries/entryText.ts';
import type { StoredEntry } from '../entries/storedEntry.ts';
import type { WidgetSecretRecord } from '../toolSecrets.ts';

/** An entry without its password. */
export interface VaultContent {
  id: string;
  label: string;
  username: string;
  url: string;
  notes: string;
  /** "manual", or the name of the file format from which the entry was imported. */
  source: string;
  createdAt: number;
}

export interface VaultEntry extends VaultContent, StoredEntry {
  id: string;
  secret: WidgetSecretRecord;
  createdAt: number;
  /** Missing until the entry is changed. */
  updatedAt?: number;
}

export const LIMITS = { label: 24, url: 180, username: 80, password: 512 };

/** Leaves out incomplete entries. */
export function validVaultEntries(stored: readonly StoredEntry[]): VaultEntry[] {
  return stored.flatMap((entry) => {
    const { id, secret } = entry;
    const label = asText(entry.label);
    if (!id || !label || !secret) return [];
    const username = [entry.username, entry.email, entry.login].map(asText).find(Boolean) ?? '';
    const [url, notes, source] = [asText(entry.url), asText(entry.notes), asText(entry.source)];
    return [
      { ...entry, id, label, secret, username, url, notes, source, createdAt: timeOf(entry.createdAt) } as VaultEntry,
    ];
  });
}

const withoutWww = (text: string) => text.replace(/^www\./i, '');
const withoutScheme = (text: string) => text.replace(/^https?:\/\//i, '');

export function vaultDisplayUrl(t: TFunction, { url, label }: Pick<VaultContent, 'url' | 'label'>): string {
  const address = shownName(url || label || t('widgets.content.passwordVault.noUrl')).trim();
  return withoutWww(withoutScheme(address)).replace(/\/$/, '') || address;
}

export const vaultDisplayUser = (t: TFunction, { username }: Pick<VaultContent, 'username'>): string =>
  shownName(username || t('widgets.content.passwordVault.noUser')).trim();

export const vaultEntryLetter = (displayUrl: string): string => /[a-z0-9]/i.exec(displayUrl)?.[0].toUpperCase() ?? '?';

/** A short name for an entry that was entered manually: the host name, if the address has one. It is never empty. */
export function vaultEntryLabel(t: TFunction, url: string, username: string): string {
  const name = (url && hostOf(url)) || url || username || t('widgets.content.passwordVault.manualPassword');
  return cutText(name, LIMITS.label);
}

function hostOf(url: string): string {
  const address = /^https?:\/\//i.test(url) ? url : `https://${url}`;
  if (URL.canParse(address)) return withoutWww(new URL(address).hostname);
  return withoutWww(withoutScheme(url)).split(/[/?#]/)[0] ?? '';
}

export type VaultSort = 'recent' | 'az';

export function listVaultEntries(t: TFunction, entries: VaultEntry[], query: string, sort: VaultSort): VaultEntry[] {
  const wanted = query.trim().toLowerCase();
  const found = entries.filter(({ url, label, username }) =>
    [url, label, username].some((text) => text.toLowerCase().includes(wanted)),
  );
  if (sort === 'recent') return found;
  const { compare } = new Intl.Collator(undefined, { sensitivity: 'base' });
  return found
    .map((entry) => ({ entry, name: vaultDisplayUrl(t, entry) }))
    .sort((a, b) => compare(a.name, b.name))
    .map(({ entry }) => entry);
}
