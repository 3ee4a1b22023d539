import type { MouseEvent } from 'react';

/** Use it as `onMouseDown` of the window's own buttons, so that the cursor is still in its field when the user returns. */
export const keepFocus = (event: MouseEvent): void => event.preventDefault();
