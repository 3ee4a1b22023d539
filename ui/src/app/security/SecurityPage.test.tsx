import { act, cleanup, fireEvent, screen, within } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createFakeBridge, type FakeBridge } from '../../testing/fakeBridge.ts';
import { createTestRoot, inState, renderIn } from '../../testing/testRoot.tsx';
import { startLanguages } from '../i18n.ts';
import { introStore } from '../intro/introStore.ts';
import { OVERLAY_ROOT_ID } from '../kit/dialog/overlays.ts';
import type { SecurityReport } from './report.ts';
import SecurityPage from './SecurityPage.tsx';
import type { SecurityCheckState } from './securityCheckState.ts';

const report: SecurityReport = {
  checkedAt: new Date(2025, 2, 5, 9, 30).toISOString(),
  results: [
    { id: 'firewall', status: 'warning', detail: { key: 'firewallOff' } },
    { id: 'osVersion', status: 'passed', detail: {} },
    { id: 'vpn', status: 'info', detail: { key: 'vpnNone' } },
  ],
};

let fake: FakeBridge;
beforeAll(startLanguages);
beforeEach(() => {
  vi.useFakeTimers();
  fake = createFakeBridge();
  fake.host('get-system-settings-targets', () => ['firewall']);
  globalThis.desktopBridge = fake.bridge;
  vi.stubGlobal('matchMedia', undefined);
  for (const finish of ['finishLaunch', 'completeIntroduction', 'closePrivacyNotice'] as const) introStore[finish]();
  introStore.dismissTip('security');
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

function showPage(changes: Partial<SecurityCheckState>) {
  const root = createTestRoot();
  root.network = inState(root.network, { statusTone: 'connected' });
  const run = vi.fn(async () => {});
  const clearPendingStart = vi.fn();
  const securityCheck = inState({ ...root.securityCheck, run, clearPendingStart }, { loaded: true, ...changes });
  const ways = { selectPage: vi.fn(), openTool: vi.fn() };
  const page = (
    <>
      <SecurityPage />
      <div id={OVERLAY_ROOT_ID} />
    </>
  );
  const change = (next: Partial<SecurityCheckState>) =>
    act(() => securityCheck.setState({ ...securityCheck.getState(), ...next }));
  return { ...renderIn({ ...root, securityCheck, ...ways }, page), ...ways, run, clearPendingStart, change };
}
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }));

test('the details of a check open the page, the tool or the settings that fix a problem', async () => {
  const { openTool, selectPage } = showPage({ report });
  fake.host('open-system-settings', () => false);
  await act(async () => {});
  press(/^Firewall/);
  const sheet = within(screen.getByRole('dialog', { name: 'Firewall' }));
  sheet.getByText('No firewall is on.');
  fireEvent.click(sheet.getByRole('button', { name: 'Open Settings' }));
  expect(screen.queryByRole('dialog')).toBeNull();

  // The firewall's settings did not open, so they are no longer offered. Those of the updates were never available.
  await act(async () => {});
  for (const check of [/^Firewall/, /^System updates/]) {
    press(check);
    expect(screen.queryByRole('button', { name: 'Open Settings' })).toBeNull();
    fireEvent.keyDown(window, { key: 'Escape' });
  }
  press(/^VPN/);
  press('Open Network');
  expect(selectPage).toHaveBeenCalledWith('network');
  press(/^Threat definitions/);
  press('Open Protection Rules');
  press('Open PC Scan');
  expect(openTool.mock.calls).toEqual([['protection-rules'], ['pc-scan']]);
});

test('a check that was requested elsewhere starts after a short delay', () => {
  const { run, change, clearPendingStart, unmount } = showPage({ pendingStart: true });
  vi.advanceTimersByTime(349);
  expect(run).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(run).toHaveBeenCalledWith({ corvaneConnected: true });

  change({ pendingStart: false });
  change({ pendingStart: true });
  unmount();
  vi.advanceTimersByTime(1000);
  expect(run).toHaveBeenCalledTimes(1);
  expect(clearPendingStart).toHaveBeenCalled();
});

test('a check shows its progress, and a failed one keeps the last report', () => {
  const { change } = showPage({ report });
  const status = () => screen.getByRole('status').textContent;
  expect(status()).toBe('Last check Mar 5, 2025, 9:30 AM · 1 of 2 passed');
  change({ progress: { finished: report.results.slice(0, 1), current: 'osVersion' } });
  expect(status()).toBe('Checking…Checking System updates…');
  expect(screen.getByRole('button', { name: /^Firewall/ }).hasAttribute('disabled')).toBe(true);
  change({ progress: null, runError: 'failed' });
  expect(status()).toBe('Orvex could not run the check. Try again in a moment.');
  screen.getByText('Fair');
  change({ runError: '', finishedAt: 1 });
  expect(status()).toBe('Check complete · 73/100 · Fair');
});
