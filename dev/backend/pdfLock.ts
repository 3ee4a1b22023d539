import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, openSync, unlinkSync, writeSync } from 'node:fs';
import { FileFault } from './world.ts';

const DONE = 0;
/** With a longer password, qpdf writes a file that nobody can open. */
const PASSWORD_BYTES = 127;
const DONE_WITH_WARNINGS = 3;

/** Also false when qpdf is not installed. */
export const pdfAsksForPassword = async (path: string): Promise<boolean> =>
  (await qpdf(['--requires-password', path]).catch(() => null)) === DONE;

/** Writes a copy that is protected with the password. */
export async function lockPdf(inputFile: string, password: string, outputFile: string): Promise<void> {
  if (await pdfAsksForPassword(inputFile)) throw new FileFault('pdf_locked');
  if (Buffer.byteLength(password) > PASSWORD_BYTES) throw new FileFault('password_too_long');
  const encrypt = { userPassword: password, ownerPassword: password, '256bit': {} };
  // Other users can read command lines, so the password is in an in-memory file that is already unlinked.
  const name = `/dev/shm/${crypto.randomUUID()}`;
  const job = openSync(name, 'wx+', 0o600);
  try {
    unlinkSync(name);
    writeSync(job, JSON.stringify({ inputFile, outputFile, encrypt }));
    const code = await qpdf(['--job-json-file=/dev/stdin'], job);
    if (code !== DONE && code !== DONE_WITH_WARNINGS) throw new FileFault('pdf_unreadable');
  } finally {
    closeSync(job);
  }
}

async function qpdf(args: string[], input: number | 'ignore' = 'ignore'): Promise<number | null> {
  const [code] = await once(spawn('qpdf', args, { stdio: [input, 'ignore', 'ignore'] }), 'exit').catch(() => {
    throw new FileFault('pdf_unavailable');
  });
  return code;
}
