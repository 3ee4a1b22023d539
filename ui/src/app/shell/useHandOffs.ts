import { useEffect, useEffectEvent } from 'react';
import { requestFileEncryption, requestLinkInspection } from '../tools/handOff.ts';

/** A link or a file that the desktop hands to the client goes to its tool, which is opened for it. */
export function useHandOffs(openTool: (toolId: string) => void): void {
  const open = useEffectEvent(openTool);
  useEffect(() => {
    const on = globalThis.desktopBridge?.on;
    const ends = [
      on?.('inspect-link', ({ link }) => {
        if (!link) return;
        requestLinkInspection(link);
        open('link-inspector');
      }),
      on?.('open-encrypted-file', ({ path }) => {
        if (!path) return;
        requestFileEncryption(path);
        open('file-encryption');
      }),
    ];
    return () => {
      for (const end of ends) end?.();
    };
  }, []);
}
