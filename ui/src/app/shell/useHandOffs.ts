import { useEffect } from 'react';
import { endAll } from '../store.ts';
import { requestFileEncryption, requestLinkInspection } from '../tools/handOff.ts';
import { useRoot } from '../useRoot.ts';

/** Opens the links and files that the desktop gives to the client in their tools. */
export function useHandOffs(): void {
  const { openTool } = useRoot();
  useEffect(() => {
    const on = globalThis.desktopBridge?.on;
    return endAll([
      on?.('inspect-link', ({ link }) => {
        if (!link) return;
        requestLinkInspection(link);
        openTool('link-inspector');
      }),
      on?.('open-encrypted-file', ({ path }) => {
        if (!path) return;
        requestFileEncryption(path);
        openTool('file-encryption');
      }),
    ]);
  }, [openTool]);
}
