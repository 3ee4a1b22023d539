/** Reads and writes files with passwords, which the user chooses. */
import type { TFunction } from 'i18next';
import { bridgeFunction } from '../../bridge.ts';
import type { DecryptedSecrets } from '../entries/decryptedSecrets.ts';
import { fewAtATime } from '../entries/fewAtATime.ts';
import { csvText } from './csv.ts';
import { EXPORT_LAYOUTS, type PasswordImport, parsePasswordImport, type VaultCsvLayout } from './passwordCsv.ts';
import type { VaultEntry } from './vaultEntry.ts';

const filters = (t: TFunction) => [{ name: t('widgets.content.passwordVault.csvFiles'), extensions: ['csv'] }];

/** Returns null if the user cancels. Throws errors with messages for the user, or without a message. */
export async function readPasswordFile(t: TFunction): Promise<PasswordImport | null> {
  const path = await bridgeFunction(
    'pickFile',
    '',
  )({
    title: t('widgets.content.passwordVault.importDialogTitle'),
    filters: filters(t),
  });
  if (!path) return null;
  const file = await bridgeFunction('readTextFile', '')(path);
  if (!('content' in file)) throw new Error(file.error);
  return parsePasswordImport(t, file.content);
}

/** Returns false if the user cancels. Writes no file unless all passwords can be decrypted. */
export async function exportPasswordsCsv(
  t: TFunction,
  layout: VaultCsvLayout,
  entries: readonly VaultEntry[],
  secrets: DecryptedSecrets,
  isCancelled: () => boolean,
): Promise<boolean> {
  const { fileName, header, row } = EXPORT_LAYOUTS[layout];
  const rows = await fewAtATime(entries, async (entry) =>
    row({ ...entry, password: await secrets.decrypt(entry.secret) }),
  );
  if (isCancelled()) return false;
  const save = bridgeFunction('saveTextFile', '');
  const answer = await save({
    title: t('widgets.content.passwordVault.exportDialogTitle'),
    defaultName: fileName,
    filters: filters(t),
    content: `${csvText([header, ...rows])}\n`,
  });
  if ('error' in answer) throw new Error(answer.error);
  return 'path' in answer;
}
