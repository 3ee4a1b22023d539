import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createFakeBridge, type FakeBridge, failed } from '../../testing/fakeBridge.ts';
import { startLanguages } from '../i18n.ts';
import { AccountGate } from './AccountGate.tsx';
import { EMPTY_ACCOUNT_FORM, updateAccountGate } from './accountGateStore.ts';
import type { AccountScreens } from './accountScreens.ts';
import { toAccountList } from './accounts.ts';

const raw = (name: string, active = false) => ({
  email: `${name}@acme.example`,
  company_name: name,
  device_id: 'd',
  active,
});
const list = toAccountList([raw('ann'), raw('ben', true)]);

let fake: FakeBridge;
beforeAll(startLanguages);
beforeEach(() => {
  fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
  updateAccountGate({ mode: null, registerRequested: false, busy: false, error: '', form: EMPTY_ACCOUNT_FORM });
});
afterEach(cleanup);

function open(changes: Partial<AccountScreens> = {}) {
  const screens: AccountScreens = {
    accountData: { status: 'ready', error: '', ...list },
    listOpen: true,
    gated: false,
    vpnUp: false,
    notice: '',
    onNotice: vi.fn(),
    onClearNotice: vi.fn(),
    onAccountSelected: vi.fn(async () => list),
    onAccountRegistered: vi.fn(),
    onEnterApp: vi.fn(),
    onOpen: vi.fn(),
    onClose: vi.fn(),
    onRefresh: vi.fn(async () => list),
    onShowQr: vi.fn(async () => {}),
    onUninstall: vi.fn(),
    ...changes,
  };
  render(<AccountGate {...screens} />);
  return screens;
}
const press = (name: string | RegExp) => act(async () => fireEvent.click(screen.getByRole('button', { name })));

function fillForm() {
  for (const [label, value] of [
    ['Email', 'ann@acme.example'],
    ['Company', 'Acme'],
    ['Enrollment Token', 'old'],
  ]) {
    fireEvent.change(screen.getByLabelText(label ?? ''), { target: { value } });
  }
}

test('the first account is added here; a refusal keeps what was typed', async () => {
  const screens = open({ accountData: { status: 'ready', error: '', ...toAccountList([]) }, gated: true });
  expect(screen.queryByRole('button', { name: 'Back' })).toBeNull();
  fillForm();
  fake.backend('/client_login', failed(403, 'This token has expired.'));
  await press('Add account');
  expect(screen.getByRole('alert').textContent).toBe('This token has expired.');
  expect(screen.getByLabelText<HTMLInputElement>('Company').value).toBe('Acme');

  fake.backend('/client_login', {});
  fake.backend('/available_accounts', { accounts: [raw('ann', true)] });
  await press('Add account');
  expect(screens.onNotice).toHaveBeenCalledWith('added');
  expect(screens.onEnterApp).toHaveBeenCalledTimes(1);
});

test('an account that is added takes the place of the connected one, and its tunnel goes down', async () => {
  const screens = open({ vpnUp: true });
  await press(/^Add account/);
  fillForm();
  fake.backend('/client_login', {});
  fake.backend('/available_accounts', { accounts: [raw('ben'), raw('ann', true)] });
  fake.backend('/disconnect_force', {});
  await press('Add account');
  expect(fake.calls.at(-1)?.path).toBe('/disconnect_force');
  expect(screens.onEnterApp).toHaveBeenCalledTimes(1);
});

test('choosing another account waits for the tunnel to go down; choosing the same one goes back', async () => {
  let switched = () => {};
  const onAccountSelected = vi.fn(() => new Promise<typeof list>((done) => (switched = () => done(list))));
  const screens = open({ vpnUp: true, onAccountSelected });
  expect(screen.getAllByRole('listitem')[0]?.textContent).toContain('ben');
  await press(/^ann ann@/);
  expect(screen.getByText('Disconnecting the VPN first…')).toBeTruthy();
  await press(/^ben ben@/);
  expect(screens.onClose).not.toHaveBeenCalled();
  await act(async () => switched());
  expect(screens.onEnterApp).toHaveBeenCalledTimes(1);
  await press(/^ben ben@/);
  expect(screens.onClose).toHaveBeenCalledTimes(1);
});

async function askToRemove(position: number) {
  const menus = screen.getAllByRole('button', { name: 'Account actions' });
  await act(async () => fireEvent.click(menus[position] as Element));
  expect(screen.getAllByRole('menuitem')).toHaveLength(2);
  await act(async () => fireEvent.click(screen.getByRole('menuitem', { name: 'Remove account…' })));
}

test('the connected account is removed once its tunnel is down', async () => {
  open({ vpnUp: true });
  await askToRemove(0);
  fake.backend('/disconnect_force', { error: 'Tunnel is stuck' });
  await press('Remove');
  expect(screen.getByRole('alert').textContent).toBe('Tunnel is stuck');
  expect(fake.calls.map(({ path }) => path)).not.toContain('/remove_account');
});

test('removing an account asks first, and tells why it failed', async () => {
  const screens = open({ vpnUp: true });
  await askToRemove(1);
  fake.backend('/remove_account', failed(500, { error: 'Store is locked' }));
  await press('Remove');
  expect(screen.getByRole('alert').textContent).toBe('Store is locked');

  updateAccountGate({ error: 'The last switch failed' });
  fake.backend('/remove_account', {});
  fake.backend('/available_accounts', { accounts: [raw('ben', true)] });
  await press('Remove');
  expect(fake.calls.at(-2)?.json).toEqual({ email: 'ann@acme.example', company_name: 'ann', device_id: 'd' });
  expect(screens.onNotice).toHaveBeenCalledWith('removed');
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(screen.queryByRole('alert')).toBeNull();
});
