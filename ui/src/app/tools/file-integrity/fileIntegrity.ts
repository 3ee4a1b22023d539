import { fileNameOfPath } from '../../fileNameOfPath.ts';
import { createStore, type Readable } from '../../store.ts';
import type { Fingerprint } from './fingerprints.ts';

interface FileIntegrityState {
  file: { name: string; path: string; size?: number } | null;
  /** From 0 to 1 while the file is read. */
  progress: number | null;
  fingerprints: readonly Fingerprint[];
  isUnreadable: boolean;
}

const NOTHING: FileIntegrityState = { file: null, progress: null, fingerprints: [], isUnreadable: false };

/** The ids of the jobs have to differ within a page. */
let lastJob = 0;

/** Lets the host calculate the fingerprints of a file. A new file replaces one that is still being read. */
export class FileIntegrity {
  readonly state: Readable<FileIntegrityState>;
  #state = createStore(NOTHING);
  #job = '';

  constructor() {
    this.state = this.#state;
  }

  /** Listens to the progress. The returned function also cancels the work. */
  open = (): (() => void) => {
    const stop = globalThis.desktopBridge?.onHashProgress?.(({ jobId, progress }) => {
      if (jobId === this.#job) this.#change({ progress: Number(progress) || 0 });
    });
    return () => {
      stop?.();
      this.#cancel();
    };
  };

  read = async (path = ''): Promise<void> => {
    const hashFile = globalThis.desktopBridge?.hashFile;
    if (!path || !hashFile) return;
    this.#cancel();
    const jobId = `hash-${++lastJob}`;
    this.#job = jobId;
    const file = { name: fileNameOfPath(path), path };
    this.#state.setState({ ...NOTHING, file, progress: 0 });
    const reply = await hashFile({ jobId, path }).catch(() => ({ ok: false, error: 'unreadable' }) as const);
    if (jobId !== this.#job) return;
    this.#job = '';
    if (reply.ok) {
      this.#change({ progress: null, fingerprints: reply.fingerprints, file: { ...file, size: reply.size } });
    } else {
      this.#change({ progress: null, isUnreadable: reply.error !== 'cancelled' });
    }
  };

  remove = (): void => {
    this.#cancel();
    this.#state.setState(NOTHING);
  };

  #cancel(): void {
    if (this.#job) void globalThis.desktopBridge?.cancelHash?.(this.#job).catch(() => {});
    this.#job = '';
  }

  #change(changes: Partial<FileIntegrityState>): void {
    this.#state.setState({ ...this.#state.getState(), ...changes });
  }
}
