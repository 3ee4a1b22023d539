import type { PageHandlers, Services } from '../services.ts';

const COPIED_SECRET_MS = 30_000;

/** Removes copied passwords from the clipboard after a while, even if the window that copied them is closed. */
export function createClipboardRequests({ platform: { clipboard } }: Pick<Services, 'platform'>) {
  let copied: { secret: string; timer: NodeJS.Timeout } | null = null;

  async function clearCopiedSecret(): Promise<void> {
    if (!copied) return;
    const { secret, timer } = copied;
    copied = null;
    clearTimeout(timer);
    // Keep anything else that the user has copied since.
    if ((await clipboard.readText()) === secret) clipboard.clear();
  }

  return {
    /** Clears it immediately, because some desktops keep the clipboard of programs that have ended. */
    clearCopiedSecret,
    handlers: {
      messages: {
        'clear-copied-secret': (_from, secret) => {
          clearTimeout(copied?.timer);
          copied = { secret, timer: setTimeout(clearCopiedSecret, COPIED_SECRET_MS) };
        },
      },
    } satisfies PageHandlers,
  };
}
