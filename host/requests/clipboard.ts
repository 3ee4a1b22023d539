import type { PageHandlers, Services } from '../services.ts';

const COPIED_SECRET_MS = 30_000;

/** A password that was copied does not stay on the clipboard, whatever becomes of the window it came from. */
export function createClipboardRequests({ platform: { clipboard } }: Pick<Services, 'platform'>) {
  let timer: NodeJS.Timeout | undefined;
  return {
    handlers: {
      requests: {
        'copy-secret': (_from, secret) => {
          clipboard.copySecret(secret);
          clearTimeout(timer);
          timer = setTimeout(clipboard.clearSecret, COPIED_SECRET_MS);
        },
      },
    } satisfies PageHandlers,
  };
}
