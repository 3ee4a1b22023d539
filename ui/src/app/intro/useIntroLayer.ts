import { useRef } from 'react';
import { useDialogFocusTrap } from '../kit/dialog/focus.ts';
import { useDialogEnterKey } from '../kit/dialog/keys.ts';

/** Keeps the focus inside a layer, beginning with its main button. The Enter key calls `onEnter`. */
export function useIntroLayer(active: boolean, onEnter: () => void) {
  const layer = useRef<HTMLDivElement>(null);
  const mainButton = useRef<HTMLButtonElement>(null);
  useDialogFocusTrap(layer, active, mainButton);
  useDialogEnterKey(layer, active, onEnter);
  return { layer, mainButton };
}
