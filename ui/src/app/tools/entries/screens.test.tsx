import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { EndpointRequest } from '../../../../../contract/index.ts';
import { createFakeBridge, type FakeBridge } from '../../../testing/fakeBridge.ts';
import { installFakeLocks } from '../../../testing/fakeLocks.ts';
import { startLanguages } from '../../i18n.ts';
import PasswordVault from '../password-vault/PasswordVault.tsx';
import SecureNotes from '../secure-notes/SecureNotes.tsx';

let fake: FakeBridge;
let stored: Record<string, unknown>[];
let unlocked: () => Promise<void>;
const settle = () =>
  act(async () => {
    // Sealing goes on beside the page.
    await new Promise((done) => setTimeout(done, 20));
    await unlocked();
  });
const press = async (name: string | RegExp, which = 0) => {
  fireEvent.click(screen.getAllByRole('button', { name })[which] as Element);
  await settle();
};
const write = (label: RegExp, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } });

beforeAll(startLanguages);
beforeEach(() => {
  localStorage.clear();
  stored = [];
  fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
  fake.host('get-tool-pass-phrase', () => '');
  fake.host('has-storage-room', () => true);
  fake.backend('/widgets/entries', ({ method, json }: EndpointRequest) => {
    if (method === 'POST') stored = structuredClone((json as { entries: typeof stored }).entries);
    return { entries: structuredClone(stored) };
  });
  unlocked = installFakeLocks();
  vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
});
afterEach(cleanup);

test('a password is added, shown, copied, changed, deleted and taken back', async () => {
  render(<PasswordVault widgetId="password-vault" />);
  await settle();
  expect(screen.getByText('No Passwords Saved')).toBeTruthy();
  await press('Add password');
  write(/^URL/, 'https://www.a.example/');
  write(/^User/, 'ana');
  await press('Save');
  expect(screen.getByRole('alert').textContent).toContain('URL and password are required');
  write(/^Password/, ' se"cret ');
  await press('Save');
  expect(stored).toMatchObject([{ label: 'a.example', username: 'ana', source: 'manual' }]);
  expect(JSON.stringify(stored)).not.toContain('cret ');

  await press('Show password');
  expect(screen.getByText('se"cret', { exact: false }).textContent).toBe(' se"cret ');
  await press('Copy password');
  expect(navigator.clipboard.writeText).toHaveBeenCalledWith(' se"cret ');
  expect(fake.sent).toContainEqual({ channel: 'clear-copied-secret', data: [' se"cret '] });

  await press('a.example');
  write(/^User/, 'eve');
  const { secret } = stored[0] ?? {};
  await press('Save');
  expect(stored).toMatchObject([{ username: 'eve', updatedAt: expect.any(Number), secret }]);

  await press('Remove password');
  await press('Delete');
  expect(stored).toEqual([]);
  await press('Undo');
  expect(stored).toMatchObject([{ username: 'eve' }]);
});

test('a note that was being written is there again, until it is saved or dropped', async () => {
  const open = async () => {
    cleanup();
    render(<SecureNotes widgetId="secure-notes" />);
    await settle();
  };
  await open();
  await press('Add note');
  write(/^Note/, 'half a thought');
  await settle();
  expect(JSON.stringify(localStorage)).not.toContain('half');

  await open();
  expect(screen.getByLabelText(/^Note/)).toHaveProperty('value', 'half a thought');
  await press('Save');
  expect(stored).toMatchObject([{ title: 'half a thought' }]);
  await open();
  expect(screen.getByText('Today, ', { exact: false })).toBeTruthy();
});

test('a delete of everything in another window clears the screen, and is not sent again', async () => {
  stored = [{ id: '1', title: 'Mine', secret: {}, createdAt: 1 }];
  render(<SecureNotes widgetId="secure-notes" />);
  await settle();
  await press('Add note');
  stored = [];
  act(() => fake.push('widget-data-clear', { widgetId: 'secure-notes', ts: 1 }));
  await settle();
  expect(screen.getByText('No Notes Yet')).toBeTruthy();
  expect(fake.calls.filter(({ method }) => method !== 'GET')).toEqual([]);
});
