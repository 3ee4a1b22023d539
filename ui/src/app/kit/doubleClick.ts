/**
 * A double click is meant for what its first half reached. Its second half never presses what has come under the
 * pointer since: "Confirm" in the place of "Delete", or the next entry in that of one that was removed.
 */
export function keepDoubleClicksTogether(): void {
  let first: Element | null = null;
  const onClick = (event: MouseEvent) => {
    const pressed = controlAt(event.target as Element);
    if (event.detail <= 1) first = pressed;
    else if (pressed !== first) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
  };
  window.addEventListener('click', onClick, { capture: true });
}

/** A label's click is told once more, of its field. */
const controlAt = (target: Element): Element | null => target.closest('label') ?? target.closest('button, a');
