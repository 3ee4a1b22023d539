import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { createFakeBridge } from '../../../testing/fakeBridge.ts';
import { press } from '../../../testing/user.ts';
import { App } from '../../App.tsx';
import { startLanguages } from '../../i18n.ts';

beforeAll(startLanguages);
afterEach(cleanup);

async function openTerminal() {
  const fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
  fake.backend('/term/input', { status: 'ok' });
  fake.backend('/term/resize', {});
  fake.host('term-subscribe', () => ({ ok: true, delivered: 0 }));
  window.location.hash = '#/term/s1';
  render(<App />);
  const field = await screen.findByLabelText<HTMLTextAreaElement>('Remote terminal');
  const sent = () =>
    fake.calls.flatMap(({ path, json }) => (path === '/term/input' ? [atob((json as { data: string }).data)] : []));
  return { field, sent };
}

test('several pasted lines only run on the other computer if the user agrees', async () => {
  const { field, sent } = await openTerminal();
  const paste = (text: string) => fireEvent.paste(field, { clipboardData: { getData: () => text } });
  paste('rm -r old\nls\n');
  await screen.findByText(/^Paste 2 lines/);
  await press('Cancel');
  paste('cd new\nls\n');
  await press('Paste and run');
  await waitFor(() => expect(sent()).toEqual(['cd new\rls\r']));
});

test('a letter from an input method is sent even if some output is selected', async () => {
  const { field, sent } = await openTerminal();
  // The emulator does this for the middle button of the mouse.
  field.value = 'output';
  field.select();
  fireEvent.keyDown(field, { key: 'Process', keyCode: 229 });
  fireEvent.compositionStart(field);
  field.setRangeText('a');
  fireEvent.compositionEnd(field);
  await waitFor(() => expect(sent()).toEqual(['a']));
});
