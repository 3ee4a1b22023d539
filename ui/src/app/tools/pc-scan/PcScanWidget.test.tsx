import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { EndpointRequest } from '../../../../../contract/index.ts';
import { createFakeBridge, type FakeBridge, failed } from '../../../testing/fakeBridge.ts';
import { startLanguages } from '../../i18n.ts';
import PcScanWidget from './PcScanWidget.tsx';

const run = { id: 'r', mode: 'full', filesScanned: 1200, findingsCount: 3, worstVerdict: 'MALICIOUS' };
const file = (id: string, more = {}) => ({ id, path: `/tmp/${id}`, verdict: 'MALICIOUS', source: 'file', ...more });

let fake: FakeBridge;
/** What the run still holds; an action takes it out. */
let findings: { id: string }[];
/** What comes in place of the answers to the next readings of the status. */
let statuses: unknown[];

const pageOf = (all: unknown[], { query }: EndpointRequest) => {
  const offset = Number(query?.offset);
  return { entries: all.slice(offset, offset + 20), total: all.length };
};

beforeAll(startLanguages);
beforeEach(() => {
  vi.useFakeTimers();
  findings = [];
  statuses = [];
  fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
  fake.backend('/widgets/pc-scan/status', () => statuses.shift() ?? { state: 'idle', runId: 'r' });
  fake.backend('/widgets/pc-scan/schedule', { enabled: false, mode: 'full' });
  fake.backend('/widgets/pc-scan/runs', (request: EndpointRequest) => pageOf([run], request));
  fake.backend('/widgets/pc-scan/results', (request: EndpointRequest) => pageOf(findings, request));
  fake.backend('/widgets/pc-scan/action', ({ json }: EndpointRequest) => {
    const { id } = json as { id: string };
    if (id === 'locked') return { ok: false, error: 'quarantine_failed' };
    findings = findings.filter((finding) => finding.id !== id);
    return { ok: true };
  });
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const pass = (milliseconds = 0) => act(() => vi.advanceTimersByTimeAsync(milliseconds));
const press = async (name: string | RegExp) => {
  fireEvent.click(screen.getByRole('button', { name }));
  await pass();
};
async function open() {
  render(<PcScanWidget widgetId="pc-scan" />);
  await pass();
}
const sent = (path: string) => fake.calls.filter((call) => call.path === path).map(({ json }) => json);

test('a scan is followed to its end, through a reading that fails, and shows what it found', async () => {
  await open();
  fake.backend('/widgets/pc-scan/start', { runId: 'r' });
  const running = { state: 'running', mode: 'full', filesScanned: 250, filesTotal: 1000 };
  statuses = [{ ...running, filesTotal: 0 }, failed(503, { error: 'Gone for a moment.' }), running];
  fireEvent.click(screen.getByRole('button', { name: 'Start Full Check' }));
  await press('Start Full Check');
  expect(sent('/widgets/pc-scan/start')).toEqual([{ mode: 'full' }]);
  screen.getByText('—');
  await pass(1500);
  expect(screen.getByRole('alert').textContent).toBe('Gone for a moment.');
  await pass(1500);
  screen.getByText('25%');
  expect(screen.queryByRole('alert')).toBeNull();
  await pass(1500);
  screen.getByText('No Threats Found');
});

test('nobody says that there are no threats before the findings were read', async () => {
  fake.backend('/widgets/pc-scan/results', failed(500, 'The disk is full.'));
  await open();
  await press(/3 Threats Found/);
  expect(screen.getByRole('alert').textContent).toBe('The disk is full.');
  expect(screen.queryByText(/No Threats|Threats Handled/)).toBeNull();
});

test('a check that was broken off without a finding says nothing of the computer', async () => {
  const brokenOff = { ...run, id: 'c', state: 'cancelled', findingsCount: 0 };
  fake.backend('/widgets/pc-scan/runs', (request: EndpointRequest) => pageOf([brokenOff, run], request));
  await open();
  screen.getByText('3 Threats Found');
  cleanup();
  fake.backend('/widgets/pc-scan/runs', (request: EndpointRequest) => pageOf([brokenOff], request));
  await open();
  screen.getByText('No Check Yet');
  await press('History');
});

test('what can be dealt with is, and the rest says why not', async () => {
  findings = [file('a'), file('locked'), file('b'), file('python', { source: 'proc' })];
  await open();
  await press(/3 Threats Found/);
  screen.getByText('4 of 4 selected');
  await press('Quarantine Selected');
  screen.getByText('2 items moved to quarantine');
  expect(screen.getByRole('alert').textContent).toBe('Could not move that file to quarantine (is it in use?).');
  expect(screen.getAllByText('Quarantined')).toHaveLength(2);

  // Only a program is selected: it can be ignored, not moved.
  fireEvent.click(screen.getByRole('checkbox', { name: 'locked' }));
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Quarantine Selected' }).disabled).toBe(true);
  await press('Ignore Once');
  await press('Trust This File');
  await press('Yes, trust it');
  expect(sent('/widgets/pc-scan/action').slice(-2)).toEqual([
    { id: 'python', action: 'ignore' },
    { id: 'locked', action: 'trust' },
  ]);
});

test('when nothing is left on a page of findings, the page before it shows', async () => {
  findings = Array.from({ length: 21 }, (_, index) => file(`f${index}`));
  await open();
  await press(/3 Threats Found/);
  await press('Older');
  screen.getByText('0 of 1 selected');
  fireEvent.click(screen.getByRole('checkbox', { name: 'f20' }));
  await press('Ignore Once');
  screen.getByText('0 of 20 selected');
  expect(screen.queryByRole('button', { name: 'Older' })).toBeNull();
});
