import { useEffect, useState } from 'react';
import { useKeyDown } from '../../kit/dialog/keys.ts';
import { DEFAULT_TOAST_DURATION_MS } from '../../kit/toast.ts';
import { TkToast } from '../../kit/tool/Messages.tsx';

const UNDO_MS = 6000;

export interface EntryToastMessage {
  message: string;
  /** What takes it back. */
  undo?: () => void;
}

/** A passing word of a tool's screen, and the way to take back what it tells of. A newer one takes its place. */
export function useEntryToast(undoLabel: string) {
  const [shown, show] = useState<EntryToastMessage | null>(null);
  useEffect(() => {
    if (!shown) return;
    const timer = setTimeout(() => show(null), shown.undo ? UNDO_MS : DEFAULT_TOAST_DURATION_MS);
    return () => clearTimeout(timer);
  }, [shown]);

  const undo = () => {
    show(null);
    shown?.undo?.();
  };
  // The button stands at the end of the list, too far away for the keyboard. In a field the keys undo what was typed.
  useKeyDown(Boolean(shown?.undo), (event) => {
    const isUndo = event.ctrlKey && !event.shiftKey && event.key.toLowerCase() === 'z';
    if (!isUndo || document.activeElement?.matches('input, textarea')) return;
    event.preventDefault();
    undo();
  });
  const toast = shown && <TkToast message={shown.message} action={shown.undo && { label: undoLabel, onClick: undo }} />;
  return { toast, show };
}
