import { expect, test } from 'vitest';
import { blockFileDrops } from './fileDrops.ts';

test('a file that is dropped beside the drop zones does not replace the page, but texts can be dropped', () => {
  const window = new EventTarget();
  blockFileDrops(window);
  const isBlocked = (type: string, dragged: string) => {
    const dataTransfer = { types: [dragged], dropEffect: 'copy' };
    return !window.dispatchEvent(Object.assign(new Event(type, { cancelable: true }), { dataTransfer }));
  };
  expect(['dragenter', 'dragover', 'drop'].map((type) => isBlocked(type, 'Files'))).toEqual([true, true, true]);
  expect(isBlocked('drop', 'text/plain')).toBe(false);
});
