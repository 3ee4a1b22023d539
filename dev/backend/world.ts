import type { FileCryptoFileInfo, FileCryptoWork } from '../../contract/endpoints/fileEncryption.ts';
import type { BackendRecord, EndpointResponse } from '../../contract/index.ts';
import type { Clock } from '../../ui/src/app/clock.ts';
import type { PartsOf } from './feature.ts';

/** Everything that the simulation knows. The features read it and change it in place. */
export interface World {
  readonly clock: Clock;
  readonly disk: Disk;
  /** Writes a message to one of the host's push sockets. */
  readonly push: (socket: PushSocket, message: BackendRecord) => void;
  /** Connects to one of a session's own sockets. */
  readonly dial: Dial;
  readonly locker: FileLocker;
  readonly ask: Ask;
  /** Where the directory's sign-in page is; the state is added to it. */
  readonly signInPage: string;
  /** The address of the company's own server. */
  readonly companyServer: string;
  readonly store: Store;
  readonly running: PartsOf<'running'>;
}

/** What outlives the backend's process; plain JSON. */
export type Store = PartsOf<'stored'>;

export type PushSocket = 'vxrnetworks' | 'vxrnetworksvpnstatus' | 'send_qkd_message';

/** Asks the user whether a file may come. The function that it gives takes the question back. */
export type Ask = (question: BackendRecord, hear: (answer: BackendRecord) => void) => () => void;

export type Dial = (name: string, hear?: (header: BackendRecord, payload: Uint8Array) => void) => Pipe;

export interface Pipe {
  send(header: BackendRecord, payload?: Uint8Array): void;
  /** The host has yet to take what was sent. */
  readonly busy: boolean;
  close(): void;
}

/** The client's data directory, where the backend keeps what the host reads by itself. */
export interface Disk {
  exists(path: string): boolean;
  /** Empty when there is no such file. */
  read(path: string): string;
  write(path: string, content: string, encoding?: 'base64'): void;
  remove(path: string): void;
}

/** Works on the user's own files; the pages' browser preview has none and pretends. */
export interface FileLocker {
  inspect(path: string): Promise<FileCryptoFileInfo>;
  /** Gives the path of the file that it made. Whatever fails is a `FileFault`, and leaves nothing behind. */
  work(job: FileCryptoWork, signal: AbortSignal, onProgress: (fraction: number) => void): Promise<string>;
}

/** Why a file could not be worked on, by its code. */
export class FileFault extends Error {
  readonly detail: string | undefined;
  constructor(code: string, detail?: string) {
    super(code);
    this.detail = detail;
  }
}

/** A handler's way to answer with a failure. */
export class Refusal extends Error {
  readonly status: number;
  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/** The answer that carries a picture in place of JSON. */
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
