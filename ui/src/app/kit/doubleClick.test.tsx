import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { keepDoubleClicksTogether } from './doubleClick.ts';

test('the second half of a double click presses nothing else than the first', () => {
  keepDoubleClicksTogether();
  const pressed = vi.fn();
  render(
    <>
      <button type="button" onClick={() => pressed('Delete')}>
        Delete
      </button>
      <button type="button" onClick={() => pressed('Confirm')}>
        Confirm
      </button>
    </>,
  );
  const click = (name: string, detail: number) => fireEvent.click(screen.getByText(name), { detail });
  click('Delete', 1);
  click('Confirm', 2);
  expect(pressed.mock.calls).toEqual([['Delete']]);
  click('Confirm', 1);
  click('Confirm', 2);
  // By the keyboard.
  click('Delete', 0);
  expect(pressed).toHaveBeenCalledTimes(4);
});
