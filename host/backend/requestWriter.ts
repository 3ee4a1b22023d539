import { once } from 'node:events';
import { createReadStream } from 'node:fs';
import type { Writable } from 'node:stream';
import type { BackendRecord, LocalFilePart, UploadFilePart } from '../../contract/index.ts';

type FilePart = UploadFilePart | LocalFilePart;

/** How long a backend may take nothing of a line before it is taken to hang. */
export const STALL_MS = 120_000;
export const isStall = (error: Error): boolean => error.name === 'AbortError';

/**
 * Writes requests as lines of JSON, one after the other. Null for one that is written already; a request waits while
 * a file goes through, which may be larger than any text and than the memory.
 */
export function createRequestWriter(input: Writable): (request: BackendRecord) => Promise<void> | null {
  let last: Promise<void> | null = null;

  return (request) => {
    const write = () => (hasLocalFile(request) ? writePieces(input, piecesOf(request)) : writeLine(input, request));
    if (!last && !hasLocalFile(request)) {
      writeLine(input, request);
      return null;
    }
    const written = (last ?? Promise.resolve()).then(write);
    const settled = written
      .catch(() => {})
      .then(() => {
        if (last === settled) last = null;
      });
    last = settled;
    return written;
  };
}

const filesOf = ({ files }: BackendRecord): FilePart[] => (Array.isArray(files) ? files : []);
const hasLocalFile = (request: BackendRecord): boolean => filesOf(request).some((part) => 'path' in part);

function writeLine(input: Writable, request: BackendRecord): void {
  input.write(`${JSON.stringify(request)}\n`);
}

/** What the request asks for comes last: one whose file cannot be read to its end then asks for nothing. */
async function* piecesOf(request: BackendRecord): AsyncGenerator<string> {
  const { files: _, ...rest } = request;
  let before = '{"files":[';
  for (const part of filesOf(request)) {
    if ('path' in part) {
      const { path, ...about } = part;
      yield `${before}${JSON.stringify(about).slice(0, -1)},"data":"`;
      yield* createReadStream(path, { encoding: 'base64', highWaterMark: 1024 * 1024 });
      yield '"}';
    } else {
      yield before + JSON.stringify(part);
    }
    before = ',';
  }
  yield `],${JSON.stringify(rest).slice(1)}\n`;
}

async function writePieces(input: Writable, pieces: AsyncGenerator<string>): Promise<void> {
  try {
    for await (const piece of pieces) {
      if (input.destroyed) return;
      if (!input.write(piece)) await once(input, 'drain', { signal: AbortSignal.timeout(STALL_MS) });
    }
  } catch (error) {
    if (!input.destroyed) input.write('"}]}\n');
    throw error;
  }
}
