/** Really encrypts and decrypts files: in the age format with a passphrase, and PDFs with qpdf. */
import { rmSync } from 'node:fs';
import { type FileHandle, open, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { ReadableStream } from 'node:stream/web';
import { armor, Decrypter, Encrypter } from 'age-encryption';
import type { FileCryptoWork } from '../../contract/endpoints/fileEncryption.ts';
import { openedBy, sealedBy } from './agePassphrase.ts';
import { lockPdf, pdfAsksForPassword } from './pdfLock.ts';
import { FileFault, type FileLocker } from './world.ts';

const AGE_HEAD = 'age-encryption.org/v1\n';
const ARMOR_HEAD = '-----BEGIN AGE ENCRYPTED FILE-----';
const PDF_HEAD = '%PDF-';
/** PDF readers accept the header anywhere within the first bytes of a file. */
const HEAD_BYTES = 1024;

export function createFileLocker({ workFactor = 18 } = {}): FileLocker {
  const unfinished = new Set<string>();
  process.once('exit', () => {
    for (const file of unfinished) rmSync(file, { force: true });
  });

  return {
    async inspect(path) {
      const { size } = await stat(path).catch(fail('not_found'));
      const head = await readHead(path).catch(fail('unreadable'));
      const pdf = head.includes(PDF_HEAD);
      return {
        name: basename(path),
        size,
        age: isAge(head),
        pdf,
        pdfLocked: pdf && (await pdfAsksForPassword(path)),
      };
    },

    async work(job, signal, onProgress) {
      const folder = job.outputFolder ?? dirname(job.path);
      const part = join(folder, `.${crypto.randomUUID()}.part`);
      const output = await open(part, 'wx', 0o600).catch(fail('unwritable'));
      unfinished.add(part);
      try {
        if (job.mode === 'lock-pdf') await lockPdf(job.path, job.passphrase, part);
        else await pipeAge({ ...job, workFactor }, output, signal, onProgress);
        signal.throwIfAborted();
        await output.sync();
        await output.close();
        return await giveName(part, folder, nameFor(job));
      } catch (error) {
        throw error instanceof FileFault ? error : new FileFault('unreadable');
      } finally {
        await output.close().catch(() => {});
        await rm(part, { force: true });
        unfinished.delete(part);
      }
    },
  };
}

const isArmored = (head: string) => head.trimStart().startsWith(ARMOR_HEAD);
const isAge = (head: string) => head.startsWith(AGE_HEAD) || isArmored(head);

async function readHead(path: string): Promise<string> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES));
    return buffer.toString('latin1', 0, bytesRead);
  } finally {
    await file.close();
  }
}

type AgeWork = FileCryptoWork & { workFactor: number };

async function pipeAge(
  work: AgeWork,
  output: FileHandle,
  signal: AbortSignal,
  onProgress: (fraction: number) => void,
): Promise<void> {
  const { mode, path } = work;
  const head = await readHead(path);
  if (mode === 'decrypt' && !isAge(head)) throw new FileFault('not_age');
  const file = await open(path);
  const source = ReadableStream.from(mode === 'decrypt' && isArmored(head) ? dearmor(file) : pieces(file, onProgress));
  try {
    // The streams of Node.js and of browsers are the same at run time, but have different types.
    for await (const piece of await throughAge(work, source as never)) {
      signal.throwIfAborted();
      await output.writeFile(piece);
    }
  } catch (error) {
    const isOfTheDisk = error instanceof FileFault || (error as NodeJS.ErrnoException).code !== undefined;
    throw mode === 'encrypt' || isOfTheDisk ? error : new FileFault('damaged');
  } finally {
    await file.close();
  }
}

function throughAge({ mode, passphrase, workFactor }: AgeWork, source: globalThis.ReadableStream<Uint8Array>) {
  if (mode === 'decrypt') {
    const decrypter = new Decrypter();
    decrypter.addIdentity(openedBy(passphrase));
    return decrypter.decrypt(source);
  }
  const encrypter = new Encrypter();
  encrypter.addRecipient(sealedBy(passphrase, workFactor));
  return encrypter.encrypt(source);
}

async function* pieces(file: FileHandle, onProgress: (fraction: number) => void): AsyncGenerator<Uint8Array> {
  const { size } = await file.stat();
  let read = 0;
  for await (const piece of file.createReadStream()) {
    yield piece;
    read += piece.length;
    onProgress(Math.min(1, read / size));
  }
}

async function* dearmor(file: FileHandle): AsyncGenerator<Uint8Array> {
  yield armor.decode(await file.readFile('utf8'));
}

function nameFor({ mode, path }: FileCryptoWork): string {
  const name = basename(path);
  if (mode === 'encrypt') return `${name}.age`;
  if (mode === 'lock-pdf') return `${name.replace(/\.pdf$/i, '')}-locked.pdf`;
  return /.\.age$/i.test(name) ? name.slice(0, -4) : `${name}.decrypted`;
}

/** Never overwrites an existing file. */
async function giveName(part: string, folder: string, name: string): Promise<string> {
  const [ending = ''] = /(?<!^)(\.[^.]+)?(\.age)?$/i.exec(name) ?? [];
  const stem = name.slice(0, name.length - ending.length);
  for (let copy = 1; ; copy++) {
    const path = join(folder, copy === 1 ? name : `${stem} (${copy})${ending}`);
    try {
      await (await open(path, 'wx')).close();
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue;
      throw error;
    }
    await rename(part, path);
    return path;
  }
}

function fail(code: string) {
  return (): never => {
    throw new FileFault(code);
  };
}
