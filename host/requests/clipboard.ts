import type { PageHandlers, Services } from '../services.ts';

const COPIED_SECRET_MS = 30_000;

/** A password that was copied does not stay on the clipboard, whatever becomes of the window it came from. */
export function createClipboardRequests({ platform: { clipboard } }: Pick<Services, 'platform'>) {
  let timer: NodeJS.Timeout | undefined;

  async function clear(secret: string): Promise<void> {
    // Whatever the user copied since is theirs.
    if ((await clipboard.readText()) === secret) clipboard.clear();
  }

  return {
    handlers: {
      messages: {
        'clear-copied-secret': (_from, secret) => {
          clearTimeout(timer);
          timer = setTimeout(() => void clear(secret), COPIED_SECRET_MS);
        },
      },
    } satisfies PageHandlers,
  };
}
