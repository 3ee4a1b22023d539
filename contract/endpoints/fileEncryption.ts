/** Encrypts files with a password. When a call fails, the answer's `error` is a code. */
export interface FileEncryptionCalls {
  file_crypto_inspect: (sent: { path: string }) => { ok: true; file: FileCryptoFileInfo };
  /** One job runs at a time. */
  file_crypto_start: (sent: FileCryptoWork) => { ok: true; job: { id: string } };
  file_crypto_progress: (sent: { jobId: string }) => { ok: true; job: FileCryptoJobReport };
  file_crypto_cancel: (sent: { jobId: string }) => void;
}

export interface FileCryptoFileInfo {
  name: string;
  /** In bytes. */
  size: number;
  age: boolean;
  pdf: boolean;
  /** The PDF already has a password. */
  pdfLocked: boolean;
}

export const FILE_CRYPTO_MODES = ['encrypt', 'decrypt', 'lock-pdf'] as const;
export type FileCryptoMode = (typeof FILE_CRYPTO_MODES)[number];

export interface FileCryptoWork {
  mode: FileCryptoMode;
  path: string;
  passphrase: string;
  /** With null, the backend chooses a folder. */
  outputFolder: string | null;
}

export type FileCryptoJobReport =
  /** From 0 to 1. */
  | { state: 'running'; progress: number }
  /** The path of the new file. */
  | { state: 'done'; output: string }
  | { state: 'failed'; error: string; detail?: string };
