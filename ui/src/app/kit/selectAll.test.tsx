import { fireEvent, render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { keepSelectAllInFields } from './selectAll.ts';

test('only fields let Ctrl+A select their text', () => {
  keepSelectAllInFields();
  const { container } = render(
    <>
      <input />
      <button type="button">Open</button>
    </>,
  );
  const press = (element: Element | null, ctrlKey = true) =>
    fireEvent.keyDown(element as Element, { key: 'ش', keyCode: 65, ctrlKey });
  expect(press(container.querySelector('input'))).toBe(true);
  expect(press(container.querySelector('button'))).toBe(false);
  expect(press(document.body)).toBe(false);
  expect(press(document.body, false)).toBe(true);
});
