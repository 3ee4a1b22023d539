/** Where dialogs stand, above everything else of the app shell, and whether one is open there. */
import { useSyncExternalStore } from 'react';

export const OVERLAY_ROOT_ID = 'app-overlays';

export const overlayRoot = (): HTMLElement | null => globalThis.document?.getElementById(OVERLAY_ROOT_ID) ?? null;

export const isModalOverlayOpen = (): boolean => Boolean(overlayRoot()?.querySelector('[aria-modal="true"]'));

export const isInsideOverlays = (element: Element | null | undefined): boolean =>
  Boolean(element && overlayRoot()?.contains(element));

/** Live, for a layer that steps aside while a dialog is open. */
export const useOverlayModalOpen = (enabled: boolean): boolean =>
  useSyncExternalStore(enabled ? observeOverlays : neverChanges, enabled ? isModalOverlayOpen : notOpen);

function observeOverlays(listener: () => void): () => void {
  const root = overlayRoot();
  if (!root || !globalThis.MutationObserver) return () => {};
  const observer = new MutationObserver(listener);
  observer.observe(root, { childList: true, subtree: true, attributeFilter: ['aria-modal'] });
  return () => observer.disconnect();
}

const neverChanges = () => () => {};
const notOpen = () => false;
