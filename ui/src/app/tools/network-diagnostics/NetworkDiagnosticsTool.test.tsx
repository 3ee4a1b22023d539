import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { createFakeBridge } from '../../../testing/fakeBridge.ts';
import { SAMPLE_CONNECTION } from '../../../testing/sampleNetwork.ts';
import { pass, press, skipWaiting } from '../../../testing/user.ts';
import { startLanguages } from '../../i18n.ts';
import NetworkDiagnosticsTool from './NetworkDiagnosticsTool.tsx';

const HEALTHY: typeof SAMPLE_CONNECTION = {
  ...SAMPLE_CONNECTION,
  roundTrip: { status: 'passed', ms: 21, steady: true },
  plainTraffic: { status: 'passed' },
};

let network: Partial<typeof SAMPLE_CONNECTION>;
let asked: string[];

beforeAll(startLanguages);
beforeEach(() => {
  skipWaiting();
  network = HEALTHY;
  asked = [];
  const fake = createFakeBridge();
  fake.host('tools-network-test', ({ test: id }) => {
    asked.push(id);
    return network[id] ?? Promise.reject(new Error('The host is gone.'));
  });
  globalThis.desktopBridge = fake.bridge;
});
afterEach(cleanup);

/** The colour and the texts of an element. */
const shown = (element: Element | null) =>
  element && `${/--(danger|warning|notice|reassuring|info)/.exec(element.className)?.[1]}: ${element.textContent}`;
const verdict = () => shown(document.querySelector('.links-verdict'));
const result = (title: string) => shown(screen.getByText(title, { selector: '.nd-step *' }).closest('.nd-step'));
const figures = () => Array.from(document.querySelectorAll('.nd-tiles > *'), ({ textContent }) => textContent);
const run = async () => {
  await press('Run the tests');
  await pass(3000);
};

test('an intercepted connection is reported until a later run finds it healthy', async () => {
  network = { ...HEALTHY, secureConnections: { status: 'failed', reached: true } };
  render(<NetworkDiagnosticsTool widgetId="network-diagnostics" />);
  await run();
  expect(verdict()).toMatch(/^danger: Something's wrong/);
  expect(result('Secure connections')).toMatch(/^danger: .*is being intercepted/);
  expect(result('Plain web traffic')).toMatch(/^reassuring: .*Arrives untouched/);

  network = HEALTHY;
  await press('Test again');
  await pass(500);
  expect([verdict(), result('Secure connections')]).toEqual([null, expect.not.stringContaining('intercepted')]);
  await pass(3000);
  expect(verdict()).toMatch(/^reassuring: This connection looks healthy/);
  expect(result('Secure connections')).toMatch(/^reassuring: .*a certificate this PC trusts/);
  expect(figures()).toEqual(['Round trip21 ms', 'Lookup12 ms', 'ConnectionWi-Fi']);
});

test.each<[string, typeof network, string | null]>([
  ['is slow', { ...HEALTHY, roundTrip: SAMPLE_CONNECTION.roundTrip }, 'notice: Working, a little slow'],
  ['is redirected', SAMPLE_CONNECTION, 'warning: It works, with problems'],
  ['could not be tested', {}, null],
])('a connection that %s is not called healthy', async (_, found, expected) => {
  network = found;
  render(<NetworkDiagnosticsTool widgetId="network-diagnostics" />);
  await run();
  await screen.findByText('Test again');
  expect(verdict()).toEqual(expected && expect.stringContaining(expected));
});

test('without a connection, the other tests are skipped', async () => {
  network = { ...HEALTHY, connection: { status: 'failed', offline: true } };
  render(<NetworkDiagnosticsTool widgetId="network-diagnostics" />);
  await run();
  expect(verdict()).toMatch(/^danger: Something's wrong/);
  expect(figures()).toEqual(['Round trip–', 'Lookup–', 'ConnectionOffline']);
  expect(result('Secure connections')).toMatch(/^info: .*Skipped/);
});

test('no further test starts once the tool is closed', async () => {
  const { unmount } = render(<NetworkDiagnosticsTool widgetId="network-diagnostics" />);
  await press('Run the tests');
  await screen.findByText('Answered in 12 ms.');
  unmount();
  const before = [...asked];
  await pass(5000);
  expect(asked).toEqual(before);
});
