import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { createFakeBridge, type FakeBridge, failed } from '../../testing/fakeBridge.ts';
import { createTestRoot, renderIn } from '../../testing/testRoot.tsx';
import { press } from '../../testing/user.ts';
import { startLanguages } from '../i18n.ts';
import { OVERLAY_ROOT_ID } from '../kit/dialog/overlays.ts';
import { createStore } from '../store.ts';
import { SettingsDialogs } from './SettingsDialogs.tsx';
import SettingsPage from './SettingsPage.tsx';
import { settingsScrollPosition } from './scrollRowIntoView.ts';
import { requestSettingsSection } from './settingsSections.ts';

let fake: FakeBridge;
beforeAll(startLanguages);
beforeEach(() => {
  fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
});
afterEach(cleanup);

function open() {
  const root = createTestRoot();
  const gateActive = createStore(false);
  return { ...renderIn({ ...root, gateActive }, <SettingsPage />), root, gateActive };
}
const openSections = () => screen.queryAllByRole('button', { expanded: true }).map((row) => row.textContent);
const settle = () => act(async () => void (await new Promise((done) => setTimeout(done))));

test('a requested section is opened once', async () => {
  requestSettingsSection('uninstall');
  const { unmount } = open();
  expect(openSections()).toEqual(['UninstallRemove Orvex Client from this computer']);
  fireEvent.click(screen.getByRole('button', { name: /^Language/ }));
  expect(openSections()).toEqual([expect.stringContaining('Language')]);
  unmount();
  open();
  expect(openSections()).toEqual([]);
  await settle();
});

test('a section that needs an account closes when there is none left', async () => {
  const { gateActive } = open();
  const section = () => screen.getByRole<HTMLButtonElement>('button', { name: /^Startup/ });
  fireEvent.click(section());
  expect(openSections()).toHaveLength(1);
  act(() => gateActive.setState(true));
  expect([openSections(), section().disabled]).toEqual([[], true]);
  act(() => gateActive.setState(false));
  expect(openSections()).toEqual([]);
  await settle();
});

test('an account is only called missing once that is known', async () => {
  const { root } = open();
  expect(screen.queryByText('Not set up')).toBeNull();
  act(() => root.accounts.adopt({ accounts: [], selectedAccount: null }));
  expect(screen.queryByText('Not set up')).not.toBeNull();
  await settle();
});

test('a new version that is found soon after opening the page opens its section', async () => {
  fake.host('get-app-version', () => '1.0.0');
  fake.backend('/check_update', { version: '1.1.0' });
  // The background check has cached its result in the tests above, so the user has to check.
  const { root } = open();
  await act(async () => void (await root.settings.checkForUpdatesNow()));
  expect(openSections()).toEqual([expect.stringContaining('Update Available')]);
  expect(screen.getByRole('button', { name: 'Install 1.1.0' })).not.toBeNull();
});

test('the selected appearance stays if the host fails', async () => {
  fake.host('get-appearance', () => ({ appearance: 'light', resolved: 'light' }));
  fake.host('set-appearance', () => Promise.reject(new Error('No.')));
  open();
  await settle();
  expect(screen.getByRole('radio', { checked: true }).textContent).toBe('Light');
  fireEvent.click(screen.getByRole('radio', { name: 'System' }));
  await settle();
  expect(screen.getByRole('radio', { checked: true }).textContent).toBe('System');
});

test('an address of the certificate server without TLS is only saved if the user confirms it', async () => {
  const root = createTestRoot();
  renderIn(
    root,
    <>
      <div id={OVERLAY_ROOT_ID} />
      <SettingsDialogs />
    </>,
  );
  const { setAdvancedServerDraft, submitAdvancedServer } = root.settings;
  const submit = (address: string) =>
    act(async () => {
      setAdvancedServerDraft(address);
      await submitAdvancedServer();
    });
  const saved = () => fake.calls.flatMap(({ path, json }) => (path === '/change_pxds_server' ? [json] : []));
  fake.backend('/change_pxds_server', {});
  await submit('http://wrong.example');
  await press('Cancel');
  await settle();
  expect([saved(), screen.queryByRole('dialog')]).toEqual([[], null]);

  await submit('http://pxds.example:8080');
  await press('Confirm');
  await settle();
  expect(saved()).toEqual([{ change_pxds_server: 'http://pxds.example:8080' }]);
  expect(screen.queryByRole('dialog')).toBeNull();

  fake.backend('/change_pxds_server', failed(409, { error: 'Set by your organisation.' }));
  await submit('http://other.example');
  await press('Confirm');
  await settle();
  expect(root.settings.getState().advancedSettings).toMatchObject({
    currentValue: 'http://pxds.example:8080',
    error: 'Set by your organisation.',
    success: '',
  });
});

const page = { position: 100, visibleHeight: 484, contentHeight: 1200, height: 100 };
test.each([
  ['in view already', 'inView', { top: 200 }, 100],
  ['below the view', 'inView', { top: 600 }, 300],
  ['above the view', 'inView', { top: 50 }, 38],
  ['taller than the view', 'inView', { top: 300, height: 900 }, 288],
  ['to be shown at the top', 'top', { top: 200 }, 188],
  ['at the end of the page', 'top', { top: 1100 }, 716],
] as const)('the scroll position for a row %s', (_name, mode, row, position) => {
  expect(settingsScrollPosition({ ...page, ...row }, mode)).toBe(position);
});
