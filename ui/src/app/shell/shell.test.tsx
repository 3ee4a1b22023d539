import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { use } from 'react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createFakeBridge, type FakeBridge } from '../../testing/fakeBridge.ts';
import { startLanguages } from '../i18n.ts';
import { introStore } from '../intro/introStore.ts';
import { toastStore } from '../kit/toast.ts';
import { INITIAL_STARTUP_DATA } from '../vpn/startupData.ts';
import { AppShell } from './AppShell.tsx';
import { BACKEND_NOTICE_MS, BackendNotice } from './BackendNotice.tsx';
import { AppNavBar, type NavBarItem } from './NavBar.tsx';
import type { AppShellProps, PageProps } from './shellProps.ts';

// The pages have tests of their own; here they only show what the shell gives them.
const shown = vi.hoisted(() => ({
  page: null as PageProps | null,
  failure: null as Error | null,
  loading: null as Promise<void> | null,
}));
vi.mock('./pages.tsx', () => ({
  PAGES: new Proxy(
    {},
    {
      get: (_pages, key) => (props: PageProps) => {
        shown.page = props;
        return <ShownPage name={String(key)} />;
      },
    },
  ),
}));

function ShownPage({ name }: { name: string }) {
  if (shown.failure) throw shown.failure;
  if (shown.loading && name === 'network') use(shown.loading);
  return <p>{`page ${name}`}</p>;
}

let fake: FakeBridge;
const toggleConnection = vi.fn();
const onSelectPage = vi.fn();

beforeAll(async () => {
  await startLanguages();
  introStore.finishLaunch();
  introStore.completeIntroduction();
  introStore.closePrivacyNotice();
  for (const page of ['home', 'network']) introStore.dismissTip(page);
});
beforeEach(() => {
  fake = createFakeBridge();
  fake.host('get-main-window-layout', () => ({ expanded: false }));
  globalThis.desktopBridge = fake.bridge;
  vi.clearAllMocks();
  toastStore.dismiss();
});
afterEach(cleanup);

function shell(changes: Partial<AppShellProps> = {}) {
  const props = {
    activePage: 'home',
    navActivePage: 'home',
    accountGateActive: false,
    profileWaitingActive: false,
    onSelectPage,
    startupData: INITIAL_STARTUP_DATA,
    accountData: { status: 'ready', error: '', accounts: [], selectedAccount: null },
    networkRuntime: { hasMfa: false, isAwaitingMfa: false, rawStatusLabel: '', toggleConnection },
    notificationsRuntime: { hasUnreadBadge: false },
    qkdActivity: 'idle',
    ...changes,
  };
  return <AppShell {...(props as AppShellProps)} />;
}
const press = (code: string, keys: object = { ctrlKey: true }) => fireEvent.keyDown(document.body, { code, ...keys });
const identity = { email: 'ana@acme.example', companyid: 'c', licenseid: 'l', commonname: null, profile: null };
const withIdentity = { bootstrap: { ...INITIAL_STARTUP_DATA.bootstrap, selectedIdentity: identity } };

test('Ctrl and a digit select a page on any keyboard, but not below a dialog', () => {
  render(shell());
  expect(press('Digit3', { ctrlKey: true, key: '"' })).toBe(false);
  press('Numpad5');
  expect(onSelectPage.mock.calls).toEqual([['network'], ['settings']]);

  expect(press('Digit7')).toBe(true);
  press('Digit1', { ctrlKey: true, shiftKey: true });
  press('Digit1', { ctrlKey: true, altKey: true });
  render(<div role="dialog" aria-modal="true" />);
  press('Digit1');
  expect(onSelectPage).toHaveBeenCalledTimes(2);
});

test('a locked page says why, and no tool opens before there is an account', () => {
  render(shell({ accountGateActive: true, activePage: 'network', navActivePage: 'network' }));
  for (const name of ['Home', 'Notifications']) {
    fireEvent.click(screen.getByRole('button', { name }));
    expect(toastStore.getState()?.message).toBe('Add a Corvane account to unlock the rest of Orvex.');
    toastStore.dismiss();
  }
  fireEvent.click(screen.getByRole('button', { name: 'Settings' }));
  expect(toastStore.getState()).toBeNull();

  fake.push('inspect-link', { link: 'https://acme.example' });
  expect(onSelectPage.mock.lastCall).toEqual(['network']);
  expect(shown.page?.requestedToolId).toBe('');
});

test('a link from outside opens the link inspector', async () => {
  render(shell());
  fake.push('inspect-link', { link: 'https://acme.example' });
  expect(onSelectPage).toHaveBeenCalledWith('widgets');
  await vi.waitFor(() => expect(shown.page?.requestedToolId).toBe('link-inspector'));
});

test.each([
  ['no identity', {}, false, [['network']], 0],
  ['an identity', withIdentity, false, [], 1],
  ['an identity that takes a code', withIdentity, true, [['network']], 1],
])('connecting from another page with %s', (_name, startup, hasMfa, pages, toggles) => {
  const networkRuntime = { hasMfa, toggleConnection } as unknown as AppShellProps['networkRuntime'];
  render(shell({ startupData: { ...INITIAL_STARTUP_DATA, ...startup }, networkRuntime }));
  shown.page?.connectVpn();
  expect(onSelectPage.mock.calls).toEqual(pages);
  expect(toggleConnection).toHaveBeenCalledTimes(toggles);
});

test('a page stands until the code of the next one is there', async () => {
  const { rerender } = render(shell());
  let arrive = () => {};
  shown.loading = new Promise((resolve) => {
    arrive = resolve;
  });
  await act(async () => rerender(shell({ activePage: 'network', navActivePage: 'network' })));
  expect(screen.getByText('page home')).toBeTruthy();
  arrive();
  expect(await screen.findByText('page network')).toBeTruthy();
  shown.loading = null;
});

test('a page that cannot be drawn leaves the rest of the window', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  shown.failure = new Error('Failed to fetch dynamically imported module');
  const { rerender } = render(shell());
  expect(screen.getByRole('alert').textContent).toContain('Failed to fetch');
  shown.failure = null;
  rerender(shell({ activePage: 'network', navActivePage: 'network' }));
  expect(screen.getByText('page network')).toBeTruthy();
  vi.restoreAllMocks();
});

test('the notifications button leads back to where it was pressed', () => {
  render(shell({ activePage: 'notifications', navActivePage: 'widgets' }));
  fireEvent.click(screen.getByRole('button', { name: 'Notifications' }));
  expect(onSelectPage).toHaveBeenCalledWith('widgets');
});

test('the window’s size follows the host', async () => {
  fake.host('set-main-window-expanded', (expanded) => ({ expanded }));
  render(shell());
  fireEvent.click(screen.getByRole('button', { name: 'Expand window' }));
  fireEvent.click(await screen.findByRole('button', { name: 'Make window smaller' }));
  await screen.findByRole('button', { name: 'Expand window' });
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect(fake.sent.at(-1)?.channel).toBe('close-main-window');
});

test('the lens squashes on each change from one item to another', () => {
  const items: NavBarItem[] = [
    { key: 'home', label: 'Home' },
    { key: 'network', label: 'Network' },
  ];
  const { container, rerender } = render(<AppNavBar items={items} activeKey="home" onSelect={vi.fn()} />);
  const squash = () => container.querySelector('.app-navbar__lens-bead--squash');
  expect(squash()).toBeNull();
  rerender(<AppNavBar items={items} activeKey="network" onSelect={vi.fn()} />);
  const first = squash();
  expect(first).not.toBeNull();
  rerender(<AppNavBar items={items} activeKey="home" onSelect={vi.fn()} />);
  expect(squash()).not.toBe(first);
});

test('a newer notice of the backend keeps the notice on the screen', () => {
  vi.useFakeTimers();
  const onDone = vi.fn();
  const notice = { summary: 'KeyError', request: 'GET /check_logs', willRetry: true, ts: 1 };
  const { rerender } = render(<BackendNotice notice={notice} onDone={onDone} />);
  expect(screen.getByRole('status').textContent).toBe(
    'The background service stopped unexpectedly. It is being restarted. KeyError (GET /check_logs)',
  );
  vi.advanceTimersByTime(5000);
  rerender(<BackendNotice notice={{ ...notice, ts: 2 }} onDone={onDone} />);
  vi.advanceTimersByTime(BACKEND_NOTICE_MS - 1);
  expect(onDone).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(onDone).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
