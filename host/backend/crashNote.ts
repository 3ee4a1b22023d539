import { join } from 'node:path';
import { readJsonFile } from '../jsonFile.ts';

/** A note that the backend writes to its settings folder when it crashes. */
interface BackendCrashNote {
  /** In seconds since the epoch. */
  ts: number;
  error?: string;
  request?: string;
}

/** The time stamp of a note may be slightly earlier than the start time that the host recorded. */
const TOLERANCE_MS = 2000;

/** Reads the note of the backend that was started at `sinceMs`, and ignores older ones. */
export function readBackendCrashNote(cnf: string, sinceMs: number): BackendCrashNote | null {
  const note = readJsonFile(join(cnf, 'backend-crash.json')) as BackendCrashNote | null | undefined;
  return note && Number(note.ts) * 1000 >= sinceMs - TOLERANCE_MS ? note : null;
}
