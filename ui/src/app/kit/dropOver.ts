import type { DragEvent } from 'react';

type FieldDrag = DragEvent<HTMLInputElement | HTMLTextAreaElement>;

/** For `onDrop` of a field whose whole text should be replaced. The browser would insert the text into the old one. */
export function dropOver(
  event: FieldDrag,
  replace: (text: string) => void,
  dropped = event.dataTransfer.getData('text').trim(),
): void {
  if (!dropped.trim() || movesOwnText(event)) return;
  event.preventDefault();
  replace(dropped);
}

/** Whether the dropped text is the selected part of the field's own, which the browser then only moves. */
function movesOwnText({ dataTransfer, currentTarget: { value, selectionStart, selectionEnd } }: FieldDrag): boolean {
  const text = dataTransfer.getData('text');
  return text !== '' && text === value.slice(selectionStart ?? 0, selectionEnd ?? 0);
}
