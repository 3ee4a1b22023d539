/** The fields of the password form, and the change that results from them. */
import type { TFunction } from 'i18next';
import { addEntries, editEntry } from '../entries/changes.ts';
import type { EntryFormStart } from '../entries/saveEntry.ts';
import type { StoredEntry } from '../entries/storedEntry.ts';
import type { WidgetSecretRecord } from '../toolSecrets.ts';
import { LIMITS, type VaultEntry, vaultEntryLabel } from './vaultEntry.ts';

export interface VaultFields {
  url: string;
  username: string;
  password: string;
}

export type VaultForm = EntryFormStart<VaultEntry, VaultFields>;

const EMPTY: VaultFields = { url: '', username: '', password: '' };
export const newVaultForm: VaultForm = { entry: null, opened: EMPTY, fields: EMPTY };

export function editVaultForm(entry: VaultEntry, password: string): VaultForm {
  const fields = { url: entry.url || entry.label, username: entry.username, password };
  return { entry, opened: fields, fields };
}

/** An error message, or an empty text if the fields are valid. */
export function vaultFormFault(t: TFunction, { url, username, password }: VaultFields): string {
  const example = t('widgets.content.passwordVault.fieldUrlPlaceholder');
  if (!url.trim() || !password) return t('widgets.content.passwordVault.urlPasswordRequiredExample', { example });
  if (url.trim().length > LIMITS.url || username.trim().length > LIMITS.username)
    return t('widgets.content.passwordVault.urlOrUserTooLong');
  if (password.length > LIMITS.password)
    return t('widgets.content.passwordVault.passwordTooLong', { max: LIMITS.password });
  return '';
}

/** Contains only the fields that were changed in the form, because another window may have changed the others. */
export function vaultFormChange(t: TFunction, form: VaultForm, newId: string, secret: WidgetSecretRecord | null) {
  const { entry, opened, fields } = form;
  const now = Date.now();
  const [url, username] = [fields.url.trim(), fields.username.trim()];
  const label = vaultEntryLabel(t, url, username);
  if (!entry)
    return addEntries([{ id: newId, label, secret, username, url, notes: '', source: 'manual', createdAt: now }]);
  const changes: StoredEntry = {
    ...(fields.url !== opened.url && { url, label }),
    ...(fields.username !== opened.username && { username }),
    ...(secret && { secret }),
  };
  return editEntry(entry, { createdAt: entry.createdAt || now, ...changes }, now);
}
