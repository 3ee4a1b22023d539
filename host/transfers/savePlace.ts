/** Where a colleague's file may lie: the listener writes it under the name that the sender gave it. */
import { existsSync, mkdirSync } from 'node:fs';
import { join, normalize } from 'node:path';

/** Such a name would put the file elsewhere than into the folder that the user chooses, or in the folder's place. */
export const leadsOutOfFolder = (fileName: string): boolean =>
  fileName !== '' && ['', '.', '..'].includes(normalize(fileName).split('/')[0] ?? '');

/** The folder, or one of the file's own inside it: nothing that lies there is written over. Throws when it cannot be made. */
export function freePlace(folder: string, fileName: string): string {
  let place = folder;
  for (let number = 2; fileName && existsSync(join(place, fileName)); number += 1) {
    place = join(folder, `${fileName} (${number})`);
    mkdirSync(place, { recursive: true });
  }
  return place;
}
