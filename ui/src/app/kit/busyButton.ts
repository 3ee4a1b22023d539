import type { ComponentProps } from 'react';

type Button = Pick<ComponentProps<'button'>, 'disabled' | 'onClick'> & { busy?: boolean };

/**
 * The attributes of a button whose action may be running. It cannot be pressed then, but it is never disabled at the
 * same time, because it would lose the keyboard's focus.
 */
export const busyButton = ({ busy = false, disabled = false, onClick }: Button): ComponentProps<'button'> =>
  busy
    ? { disabled: false, 'aria-busy': true, 'aria-disabled': true, onClick: (event) => event.preventDefault() }
    : { disabled, onClick };
