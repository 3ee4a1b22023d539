/** Controls the main window from its page. Without the host, these functions do nothing. */
import { useCallback, useEffect, useState } from 'react';

export function useMainWindowExpanded(): [expanded: boolean, toggle: () => void] {
  const [expanded, setExpanded] = useState(false);
  useEffect(() => {
    let gone = false;
    const adopt = (layout?: { expanded?: boolean }) => {
      if (layout && !gone) setExpanded(Boolean(layout.expanded));
    };
    const stop = globalThis.desktopBridge?.onMainWindowLayoutChanged?.(adopt);
    globalThis.desktopBridge?.getMainWindowLayout?.().then(adopt, () => {});
    return () => {
      gone = true;
      stop?.();
    };
  }, []);

  const toggle = useCallback(() => {
    const request = globalThis.desktopBridge?.setMainWindowExpanded?.(!expanded);
    request?.then(
      (layout) => setExpanded(Boolean(layout?.expanded)),
      () => {},
    );
  }, [expanded]);
  return [expanded, toggle];
}

/** The host hides the window, and keeps its page running. */
export const requestMainWindowClose = (): void => globalThis.desktopBridge?.send?.('close-main-window');
