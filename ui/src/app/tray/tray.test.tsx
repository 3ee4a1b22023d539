import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { t } from 'i18next';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopBridge, TrayAction } from '../../../../contract/index.ts';
import { openClient } from '../../testing/client.tsx';
import { createFakeBridge, type FakeBridge } from '../../testing/fakeBridge.ts';
import { createTestRoot, inState, renderIn } from '../../testing/testRoot.tsx';
import { press } from '../../testing/user.ts';
import { toAccountList } from '../accounts/accounts.ts';
import { startLanguages } from '../i18n.ts';
import { scoreGrade, securityScore } from '../security/securityScore.ts';
import { createStore } from '../store.ts';
import { toolRegistry } from '../tools/toolRegistry.ts';
import { buildTrayModel, type TrayConnection, type TrayInputs } from './trayModel.ts';
import { TrayBridge } from './useTrayBridge.ts';

beforeAll(startLanguages);
afterEach(cleanup);

const up: TrayConnection = {
  statusTone: 'connected',
  rawStatusLabel: 'CONNECTED',
  reconnecting: false,
  lastError: '',
  powerButtonDisabled: false,
};
const down: TrayConnection = { ...up, statusTone: 'disconnected', rawStatusLabel: 'DISCONNECTED' };
const inputs: TrayInputs = {
  connection: up,
  hasAccount: true,
  destination: 'Frankfurt',
  accountGateActive: false,
  zivraEnabled: false,
  security: { loaded: true, report: null, running: false },
};

test.each<[Partial<TrayInputs>, object]>([
  [{}, { tone: 'connected', line: 'Connected · Frankfurt', action: { kind: 'disconnect', label: 'Disconnect' } }],
  [
    { connection: { ...up, reconnecting: true }, destination: '' },
    { tone: 'connecting', line: 'Connecting', action: { kind: 'disconnect', label: 'Stop connecting' } },
  ],
  [
    { connection: { ...down, lastError: 'No answer', powerButtonDisabled: true }, destination: '' },
    { tone: 'error', line: 'Disconnected', action: { kind: 'connect', label: 'Connect', enabled: false } },
  ],
  [
    { connection: { ...up, rawStatusLabel: 'DISCONNECTING' } },
    { action: { kind: 'disconnect', label: 'Disconnecting…', enabled: false } },
  ],
  [
    { connection: { ...down, powerButtonDisabled: true }, hasAccount: false },
    { line: 'No Corvane account', action: { kind: 'account', label: 'Add a Corvane account' } },
  ],
  [{ accountGateActive: true }, { tone: 'disconnected', line: '', action: null }],
])('shows the connection in the tray for %j', (changes, connection) => {
  expect(buildTrayModel(t, { ...inputs, ...changes }).connection).toMatchObject(connection);
});

test('the tray contains the available tools', () => {
  const ids = (changes: Partial<TrayInputs>) => buildTrayModel(t, { ...inputs, ...changes }).tools.map(({ id }) => id);
  expect(ids({})).toEqual(toolRegistry.map(({ id }) => id).filter((id) => id !== 'zivra'));
  expect(ids({ connection: down, zivraEnabled: true })).not.toContain('rdp');
  expect(ids({ accountGateActive: true })).toEqual([]);
});

test('the tray shows the score of the last security check', () => {
  const security = (changes: Partial<TrayInputs['security']>) =>
    buildTrayModel(t, { ...inputs, security: { ...inputs.security, ...changes } }).security;
  const results = [
    { id: 'diskEncryption', status: 'passed' },
    { id: 'osVersion', status: 'passed' },
    { id: 'autoUpdates', status: 'warning' },
    { id: 'wifi', status: 'unavailable' },
    { id: 'malwareCheck', status: 'warning' },
  ] as const;
  expect(
    security({ report: { checkedAt: '', results: results.map((one) => ({ ...one, detail: {} })) }, running: true }),
  ).toEqual({
    tone: 'good',
    line: 'Security score: 88 · Good',
    runLabel: 'Security check running…',
    running: true,
  });
  expect(security({})).toMatchObject({ line: 'Security not checked yet', runLabel: 'Run first check' });
  expect(security({ loaded: false })).toMatchObject({ line: 'Loading security score…', runLabel: '' });
  expect([securityScore([]), scoreGrade(79), scoreGrade(49)]).toEqual([0, 'fair', 'atRisk']);
});

let fake: FakeBridge;
beforeEach(() => {
  fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
});

function showTray(connection: TrayConnection, hasAccount: boolean) {
  const done: string[] = [];
  const note = (name: string) => (detail?: unknown) => void done.push(detail ? `${name} ${detail}` : name);
  const root = createTestRoot();
  const gateActive = createStore(false);
  if (hasAccount) root.accounts.adopt(toAccountList([{ email: 'a', company_name: 'b', device_id: 'c', active: true }]));
  const stand = {
    ...root,
    gateActive,
    network: { ...inState(root.network, connection), toggleConnection: async () => note('toggle')() },
    connectVpn: ({ showWindow }: { showWindow?: () => void } = {}) => {
      note('connect')();
      showWindow?.();
    },
    openTool: note('open'),
    openPage: note('page'),
    openAccounts: note('accounts'),
  };
  const click = (action: TrayAction) => fake.push('tray-action', action);
  return { ...renderIn(stand, <TrayBridge />), gateActive, done, click };
}

test('sends the menu when it has stopped changing, and removes it when the page closes', () => {
  vi.useFakeTimers();
  const { gateActive, unmount } = showTray(up, true);
  vi.advanceTimersByTime(100);
  act(() => gateActive.setState(true));
  vi.advanceTimersByTime(149);
  expect(fake.sent).toEqual([]);
  vi.advanceTimersByTime(1);
  unmount();
  vi.useRealTimers();
  expect(fake.sent.map(({ data: [model] }) => model)).toEqual([expect.objectContaining({ tools: [] }), null]);
});

test('carries out clicks in the tray', () => {
  const connected = showTray(up, true);
  connected.click({ type: 'toggle-connection' });
  connected.click({ type: 'open-tool', id: 'rdp' });
  connected.click({ type: 'open-tool', id: '' });
  connected.click({ type: 'run-security' });
  expect(connected.done).toEqual(['toggle', 'open rdp', 'page security']);
  connected.unmount();

  const disconnected = showTray(down, true);
  disconnected.click({ type: 'toggle-connection' });
  expect(disconnected.done).toEqual(['connect']);
  expect(fake.sent.at(-1)).toEqual({ channel: 'show-main-page', data: ['network'] });
  disconnected.unmount();

  const without = showTray(down, false);
  without.click({ type: 'toggle-connection' });
  expect(without.done).toEqual(['accounts']);
});

test('a security check is only requested if its page can open', () => {
  const root = createTestRoot();
  renderIn(root, <TrayBridge />);
  const isRequested = () => {
    act(() => fake.push('tray-action', { type: 'run-security' }));
    return root.securityCheck.getState().pendingStart;
  };
  root.profileWaitingActive.setState(true);
  expect(isRequested()).toBe(false);
  root.profileWaitingActive.setState(false);
  expect(isRequested()).toBe(true);
});

test('the tray of the running client controls the connection, and opens the accounts and the security page', async () => {
  const { push } = openClient();
  const send = vi.spyOn(globalThis.desktopBridge as DesktopBridge, 'send');
  const click = (type: 'toggle-connection' | 'open-accounts' | 'show-security') =>
    act(() => push('tray-action', { type }));
  const lastMenu = () => send.mock.calls.findLast(([channel]) => channel === 'tray-model')?.[1];
  const findStatus = (line: string) => waitFor(() => expect(lastMenu()).toMatchObject({ connection: { line } }));
  await findStatus('Disconnected · Frankfurt');
  await press('Network');
  await press('Gateway: Frankfurt');
  fireEvent.click(await screen.findByRole('option', { name: 'Madrid' }));
  await findStatus('Disconnected · Madrid');
  click('toggle-connection');
  await findStatus('Connected · Madrid');
  click('toggle-connection');
  await findStatus('Disconnected · Madrid');
  click('open-accounts');
  await screen.findByText('Choose an account to connect.');
  click('show-security');
  await screen.findByText('PC security');
});
