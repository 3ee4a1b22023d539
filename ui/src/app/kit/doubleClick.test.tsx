import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { blockStrayDoubleClicks } from './doubleClick.ts';

test('the second click of a double click does not press a different control', () => {
  blockStrayDoubleClicks();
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
  // The keyboard presses buttons with a detail of 0.
  click('Delete', 0);
  expect(pressed).toHaveBeenCalledTimes(4);
});
