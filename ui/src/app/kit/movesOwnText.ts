import type { DragEvent } from 'react';

/** Whether the dropped text is the selected part of the field's own, which the browser then only moves. */
export function movesOwnText({
  dataTransfer,
  currentTarget: { value, selectionStart, selectionEnd },
}: DragEvent<HTMLInputElement | HTMLTextAreaElement>): boolean {
  const text = dataTransfer.getData('text');
  return text !== '' && text === value.slice(selectionStart ?? 0, selectionEnd ?? 0);
}
