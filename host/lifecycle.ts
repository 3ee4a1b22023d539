import type { Lifecycle } from './services.ts';

/** A service that hangs must not keep the client from ending. */
const CLOSING_MS = 5000;

/** How the host ends, whoever asks for it. */
export function createLifecycle(how: {
  /** What has to be put in order before the client quits; a restart leaves it out. */
  beforeQuit: () => void;
  /** Takes the windows down. */
  close: () => Promise<void>;
  /** Starts the client again once this process has ended. */
  relaunch: () => void;
  exit: (code: number) => void;
}): Lifecycle {
  let isQuitting = false;

  function end(before: () => void, exitCode = 0): void {
    if (isQuitting) return;
    isQuitting = true;
    const exit = () => how.exit(exitCode);
    setTimeout(exit, CLOSING_MS).unref();
    before();
    how.close().then(exit, exit);
  }

  return {
    get isQuitting() {
      return isQuitting;
    },
    quit: (exitCode) => end(how.beforeQuit, exitCode),
    restart: () => end(how.relaunch),
  };
}
