/** Where to save a colleague's file. The listener uses the name that the sender has chosen. */
import { lstatSync, mkdirSync } from 'node:fs';
import type { Socket } from 'node:net';
import { join } from 'node:path';
import type { QkdStatusEvent } from '../../contract/index.ts';

/** An accepted file that may still be arriving. */
export interface PromisedFile {
  /** The connection of the listener, with which its transfers end. */
  connection: Socket;
  question: string;
  path: string;
}

/** With a separator, the name would choose its own folder. */
export const isPath = (fileName: string): boolean => /\/|^\.{1,2}$/.test(fileName);

/**
 * Returns the folder, or a new one inside it if the file would replace another one there, which may be a promised one.
 * Throws if the folder cannot be created.
 */
export function freePlace(folder: string, fileName: string, promised: readonly PromisedFile[]): string {
  const isTaken = (path: string) =>
    promised.some((file) => file.path === path) ||
    // A link may lead to a file that does not exist yet, which would then be written elsewhere.
    lstatSync(path, { throwIfNoEntry: false }) !== undefined;
  let place = folder;
  for (let number = 2; fileName && isTaken(join(place, fileName)); number += 1) {
    // The longest possible name would leave no space for the number.
    place = join(folder, `${[...fileName].slice(0, 60).join('')} (${number})`);
    mkdirSync(place, { recursive: true });
  }
  return place;
}

/** The messages of the listener that end a transfer. */
const ENDING = /^(file saved to:|error|transfer[ _]error$|aborted_by_sender)/i;

/** Leaves out the file whose transfer has ended. The message may not say which one it means. */
export function stillPromised(promised: PromisedFile[], { message, role, closed_prompt }: QkdStatusEvent) {
  if (role === 'sender' || !ENDING.test(message)) return promised;
  const ended = promised.find(({ question, path }) =>
    closed_prompt ? closed_prompt === question : promised.length === 1 || message.endsWith(path),
  );
  return promised.filter((file) => file !== ended);
}
