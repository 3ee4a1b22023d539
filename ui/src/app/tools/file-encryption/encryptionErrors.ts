import type { TFunction } from 'i18next';
import type { TextKey } from '../../i18n.ts';

const ERROR_TEXTS = new Map<string, TextKey>([
  ['wrong_passphrase', 'fileCrypto.errors.wrongPassphrase'],
  ['not_passphrase', 'fileCrypto.errors.notPassphrase'],
  ['damaged', 'fileCrypto.errors.damaged'],
  ['not_age', 'fileCrypto.errors.notAge'],
  ['unreadable', 'fileCrypto.errors.unreadable'],
  ['unwritable', 'fileCrypto.errors.unwritable'],
  ['pdf_locked', 'fileCrypto.errors.pdfLocked'],
  ['pdf_unreadable', 'fileCrypto.errors.pdfUnreadable'],
  ['pdf_unavailable', 'fileCrypto.errors.pdfUnavailable'],
  ['busy', 'fileCrypto.errors.busy'],
  ['not_found', 'fileCrypto.errors.notFound'],
  ['image', 'fileCrypto.errors.image'],
  ['service', 'fileCrypto.errors.service'],
]);

/** Empty without an error code. */
export function encryptionErrorText(t: TFunction, code: string): string {
  if (!code) return '';
  const [kind, factor] = code.split(':');
  if (kind === 'too_heavy') return t('fileCrypto.errors.tooHeavy', { factor: factor || '?' });
  return t(ERROR_TEXTS.get(code) ?? 'fileCrypto.errors.generic');
}
