import type { FileCryptoFileInfo, FileCryptoWork } from '../../contract/endpoints/fileEncryption.ts';
import type { BackendRecord, EndpointResponse } from '../../contract/index.ts';
import type { Clock } from '../../ui/src/app/clock.ts';
import type { PartsOf } from './feature.ts';

/** The whole state of the simulation. The features read it and change it in place. */
export interface World {
  readonly clock: Clock;
  readonly disk: Disk;
  /** Writes a message to one of the host's push sockets. */
  readonly push: (socket: PushSocket, message: BackendRecord) => void;
  /** Connects to the socket of a remote session. */
  readonly dial: Dial;
  readonly locker: FileLocker;
  readonly ask: Ask;
  /** The address of the directory's sign-in page, without the state parameter. */
  readonly signInPage: string;
  /** The address of the company's own server. */
  readonly companyServer: string;
  readonly store: Store;
  readonly running: PartsOf<'running'>;
}

/** The state that survives a restart of the backend, as plain JSON. */
export type Store = PartsOf<'stored'>;

export type PushSocket = 'vxrnetworks' | 'vxrnetworksvpnstatus' | 'send_qkd_message';

/** Asks the user whether to accept a file. The returned function withdraws the question. */
export type Ask = (question: BackendRecord, hear: (answer: BackendRecord) => void) => () => void;

export type Dial = (name: string, hear?: (header: BackendRecord, payload: Uint8Array) => void) => Pipe;

export interface Pipe {
  send(header: BackendRecord, payload?: Uint8Array): void;
  /** The host has not read everything yet. */
  readonly busy: boolean;
  close(): void;
}

/** The client's data directory, which holds files that the host reads directly. */
export interface Disk {
  exists(path: string): boolean;
  /** Empty when there is no such file. */
  read(path: string): string;
  write(path: string, content: string, encoding?: 'base64'): void;
  remove(path: string): void;
}

/** Encrypts and decrypts the user's files. The preview in a browser only pretends to. */
export interface FileLocker {
  inspect(path: string): Promise<FileCryptoFileInfo>;
  /** Returns the path of the new file. Throws a `FileFault` when it fails, and leaves no partial file behind. */
  work(job: FileCryptoWork, signal: AbortSignal, onProgress: (fraction: number) => void): Promise<string>;
}

/** A failed operation on a file; the message is an error code. */
export class FileFault extends Error {
  readonly detail: string | undefined;
  constructor(code: string, detail?: string) {
    super(code);
    this.detail = detail;
  }
}

/** Thrown by a handler to answer with an error. */
export class Refusal extends Error {
  readonly status: number;
  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/** An answer that contains an image instead of JSON. */
export const picture = (b64: string): EndpointResponse => ({
  ok: true,
  status: 200,
  headers: { 'Content-Type': 'image/png' },
  body_type: 'base64',
  body: b64,
});

export function localStamp(milliseconds: number): string {
  const date = new Date(milliseconds);
  const two = (value: number) => String(value).padStart(2, '0');
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-');
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')}`;
}
