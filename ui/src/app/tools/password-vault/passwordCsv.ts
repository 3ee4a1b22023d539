/** The file formats of other password managers and of browsers. */
import type { TFunction } from 'i18next';
import type { TextKey } from '../../i18n.ts';
import { cutText } from '../entries/entryText.ts';
import { type CsvRecord, parseCsvTable } from './csv.ts';
import { LIMITS, type VaultContent } from './vaultEntry.ts';

const FORMAT_LABELS = {
  bitwarden: 'widgets.content.passwordVault.formatBitwarden',
  apple: 'widgets.content.passwordVault.formatApple',
  orvex: 'widgets.content.passwordVault.formatOrvex',
  browser: 'widgets.content.passwordVault.formatBrowser',
  firefox: 'widgets.content.passwordVault.formatFirefox',
  generic: 'widgets.content.passwordVault.formatGeneric',
} as const satisfies Record<string, TextKey>;
type VaultCsvFormat = keyof typeof FORMAT_LABELS;

/** The required columns: one of each group. The first match counts, so specific formats come first. */
const LAYOUTS: readonly (readonly [VaultCsvFormat, ...string[][]])[] = [
  ['bitwarden', ['folder'], ['favorite'], ['type'], ['name'], ['login_uri'], ['login_username'], ['login_password']],
  ['apple', ['title'], ['url', 'website'], ['username', 'login', 'email'], ['password']],
  ['orvex', ['label'], ['url'], ['username', 'email'], ['password']],
  ['browser', ['name'], ['url'], ['username', 'email'], ['password']],
  ['firefox', ['url'], ['username', 'email'], ['password'], ['httprealm']],
  ['orvex', ['url'], ['username', 'email'], ['password']],
  ['generic', ['password'], ['label', 'name', 'website', 'url']],
];

export function detectPasswordCsvFormat(normalizedHeaders: readonly string[]): VaultCsvFormat | '' {
  const names = new Set(normalizedHeaders);
  const fits = LAYOUTS.find(([, ...groups]) => groups.every((group) => group.some((name) => names.has(name))));
  return fits?.[0] ?? '';
}

export const passwordCsvFormatLabel = (t: TFunction, format: VaultCsvFormat): string => t(FORMAT_LABELS[format]);

/** An entry with its plain password, which has to be encrypted before it is stored. */
export interface ImportedEntry extends VaultContent {
  password: string;
}

const first = (record: CsvRecord, ...names: string[]): string => names.map(record).find(Boolean) ?? '';
const passwordIn = (record: CsvRecord): string => first(record, 'login_password', 'password');

/** Stands for characters that could not be read because the file is damaged. */
const DAMAGED = '\ufffd';

/** Null if the password cannot be stored unchanged. */
function importedPasswordEntry(t: TFunction, record: CsvRecord, source: string, now: number): ImportedEntry | null {
  const named = first(record, 'name', 'label', 'title', 'website', 'login_uri', 'url');
  const name = (named || t('widgets.content.passwordVault.importedPasswordLabel')).trim();
  const label = cutText(name, LIMITS.label);
  const password = passwordIn(record);
  if (!label || !password || password.length > LIMITS.password || password.includes(DAMAGED)) return null;
  return {
    id: crypto.randomUUID(),
    label,
    password,
    username: first(record, 'login_username', 'username', 'email', 'login').trim(),
    // Without an address, the rest of a long name would be lost.
    url: first(record, 'login_uri', 'url', 'website').trim() || (label === name ? '' : name),
    notes: first(record, 'notes', 'note').trim(),
    source,
    createdAt: now,
  };
}

export interface PasswordImport {
  format: VaultCsvFormat;
  /** In the order of the file. */
  entries: ImportedEntry[];
  /** The number of passwords that cannot be imported. */
  refused: number;
}

/** Throws errors with messages for the user. */
export function parsePasswordImport(t: TFunction, text: string, now = Date.now()): PasswordImport {
  const { normalizedHeaders, records } = parseCsvTable(text);
  const format = detectPasswordCsvFormat(normalizedHeaders);
  if (!format) throw new Error(t('widgets.content.passwordVault.unsupportedFormat'));
  const source = passwordCsvFormatLabel(t, format);
  const withPassword = records.filter(passwordIn);
  // Each entry is slightly older than the previous one, so that the list keeps the order of the file.
  const entries = withPassword.flatMap((record, at) => importedPasswordEntry(t, record, source, now - at) ?? []);
  if (entries.length === 0) throw new Error(t('widgets.content.passwordVault.noImportable'));
  return { format, entries, refused: withPassword.length - entries.length };
}

export type VaultCsvLayout = 'browser' | 'bitwarden';

interface ExportLayout {
  fileName: string;
  header: string[];
  row(entry: ImportedEntry): string[];
}

/** Browsers refuse passwords whose address has no scheme, but most users leave it out. */
const withScheme = (url: string): string => (!url || /^[^/?#]+:\/\//.test(url) ? url : `https://${url}`);

export const EXPORT_LAYOUTS: Record<VaultCsvLayout, ExportLayout> = {
  browser: {
    fileName: 'orvex-passwords-browser-compatible.csv',
    header: ['name', 'url', 'username', 'password'],
    row: ({ label, url, username, password }) => [label, withScheme(url), username, password],
  },
  bitwarden: {
    fileName: 'orvex-passwords-bitwarden-compatible.csv',
    header: [
      'folder',
      'favorite',
      'type',
      'name',
      'notes',
      'fields',
      'reprompt',
      'login_uri',
      'login_username',
      'login_password',
      'login_totp',
    ],
    row: ({ label, notes, source, url, username, password }) => [
      'Orvex',
      // Even "false" would mark the password as a favourite.
      '',
      'login',
      label,
      notes,
      source && `source:${source}`,
      '0',
      url,
      username,
      password,
      '',
    ],
  },
};
