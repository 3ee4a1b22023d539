import type { PageHandlers, Services } from '../services.ts';

const COPIED_SECRET_MS = 30_000;

/** A password that was copied does not stay on the clipboard, whatever becomes of the window it came from. */
export function createClipboardRequests({ platform: { clipboard } }: Pick<Services, 'platform'>) {
  let copied: { secret: string; timer: NodeJS.Timeout } | null = null;

  async function clearCopiedSecret(): Promise<void> {
    if (!copied) return;
    const { secret, timer } = copied;
    copied = null;
    clearTimeout(timer);
    // Whatever the user copied since is theirs.
    if ((await clipboard.readText()) === secret) clipboard.clear();
  }

  return {
    /** Sooner than it was to be; some desktops remember what a program copied that has ended. */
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
