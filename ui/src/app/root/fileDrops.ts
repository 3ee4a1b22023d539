/** A quick drop follows a `dragenter`, without any `dragover`. */
const EVENTS = ['dragenter', 'dragover', 'drop'];

/** Rejects files that are dropped outside of drop zones, because the browser would open them instead of the page. */
export function blockFileDrops(target: EventTarget = window): () => void {
  const refuse = (event: Event) => {
    const { dataTransfer } = event as DragEvent;
    if (event.defaultPrevented || !dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    dataTransfer.dropEffect = 'none';
  };
  for (const type of EVENTS) target.addEventListener(type, refuse);
  return () => {
    for (const type of EVENTS) target.removeEventListener(type, refuse);
  };
}
