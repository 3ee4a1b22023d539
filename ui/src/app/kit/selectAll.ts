/** Ctrl+A only works in fields. Elsewhere, it would mark the whole window as selected text. */
export function keepSelectAllInFields(): void {
  document.addEventListener('keydown', (event) => {
    const target = event.target as HTMLElement;
    // Unlike `key`, this is the same in layouts without Latin letters.
    const isSelectAll = event.ctrlKey && event.keyCode === A_KEY;
    if (isSelectAll && !target.matches('input, textarea') && !target.isContentEditable) event.preventDefault();
  });
}

const A_KEY = 65;
