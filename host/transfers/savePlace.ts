/** Where to save a colleague's file. The listener uses the name that the sender has chosen. */
import { existsSync, mkdirSync } from 'node:fs';
import { join, normalize } from 'node:path';

/** Whether the name points outside the folder that the user chooses, or to the folder itself. */
export const leadsOutOfFolder = (fileName: string): boolean =>
  fileName !== '' && ['', '.', '..'].includes(normalize(fileName).split('/')[0] ?? '');

/**
 * Returns the folder, or a new one inside it if it already has a file of that name. Throws if that cannot be created.
 */
export function freePlace(folder: string, fileName: string): string {
  let place = folder;
  for (let number = 2; fileName && existsSync(join(place, fileName)); number += 1) {
    place = join(folder, `${fileName} (${number})`);
    mkdirSync(place, { recursive: true });
  }
  return place;
}
