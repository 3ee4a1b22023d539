import { join } from 'node:path';
import { readJsonFile } from '../jsonFile.ts';

/** What a crashing backend leaves behind in its settings folder. */
export interface BackendCrashNote {
  /** In seconds since the epoch. */
  ts: number;
  error?: string;
  request?: string;
}

/** A note may be dated a little before the start that the host remembers. */
const TOLERANCE_MS = 2000;

/** The note of the backend that was started at `sinceMs`; an older one was left by another. */
export function readBackendCrashNote(cnf: string, sinceMs: number): BackendCrashNote | null {
  const note = readJsonFile(join(cnf, 'backend-crash.json')) as BackendCrashNote | null | undefined;
  return note && Number(note.ts) * 1000 >= sinceMs - TOLERANCE_MS ? note : null;
}
