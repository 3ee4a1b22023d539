import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { createFakeBridge } from '../../../testing/fakeBridge.ts';
import { press } from '../../../testing/user.ts';
import { App } from '../../App.tsx';
import { startLanguages } from '../../i18n.ts';

beforeAll(startLanguages);
afterEach(cleanup);

test('several pasted lines only run on the other computer if the user agrees', async () => {
  const fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
  fake.backend('/term/input', { status: 'ok' });
  fake.backend('/term/resize', {});
  fake.host('term-subscribe', () => ({ ok: true, delivered: 0 }));
  window.location.hash = '#/term/s1';
  render(<App />);
  const field = await screen.findByLabelText('Remote terminal');
  const paste = (text: string) => fireEvent.paste(field, { clipboardData: { getData: () => text } });
  paste('rm -r old\nls\n');
  await screen.findByText(/^Paste 2 lines/);
  await press('Cancel');
  paste('cd new\nls\n');
  await press('Paste and run');
  const sent = () =>
    fake.calls.flatMap(({ path, json }) => (path === '/term/input' ? [atob((json as { data: string }).data)] : []));
  await waitFor(() => expect(sent()).toEqual(['cd new\rls\r']));
});
