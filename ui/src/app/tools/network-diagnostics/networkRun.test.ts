import { expect, test } from 'vitest';
import type { NetworkTestId, NetworkTestResult } from '../../../../../contract/index.ts';
import { createFakeClock } from '../../../testing/fakeClock.ts';
import { SAMPLE_CONNECTION } from '../../../testing/sampleNetwork.ts';
import { createNetworkDiagnostics, NETWORK_TESTS } from './networkRun.ts';
import { networkVerdict } from './networkTexts.ts';

/** Creates diagnostics whose tests have the given results. The others fail. */
function open(answers: Partial<typeof SAMPLE_CONNECTION>) {
  const clock = createFakeClock();
  const asked: string[] = [];
  const diagnostics = createNetworkDiagnostics(async ({ test: id }) => {
    asked.push(id);
    const answer = answers[id];
    if (!answer) throw new Error('The host is gone.');
    return answer;
  }, clock);
  const end = diagnostics.watch();
  const states = () => diagnostics.getState().steps.map(({ state, result }) => result?.status ?? state);
  return { ...diagnostics, clock, asked, end, states };
}

test('the tests run one after the other, and cannot be started twice', async () => {
  const { run, clock, asked, states, getState } = open(SAMPLE_CONNECTION);
  await clock.advance(0);
  void run();
  void run();
  await clock.advance(249);
  expect(states().slice(0, 2)).toEqual(['running', 'waiting']);
  await clock.advance(1);
  expect(states().slice(0, 2)).toEqual(['passed', 'running']);
  await clock.advance(2000);
  expect(asked).toEqual(['serverInfo', ...NETWORK_TESTS]);
  expect(getState()).toMatchObject({ isRunning: false, isFinished: true });
  expect(networkVerdict(getState().steps)).toBe('warning');
});

test('without a connection, the other tests are skipped', async () => {
  const { run, clock, asked, states } = open({ ...SAMPLE_CONNECTION, connection: { status: 'failed', offline: true } });
  void run();
  await clock.advance(3000);
  expect(asked).toEqual(['serverInfo', 'connection']);
  expect(states()).toEqual(['failed', ...Array(7).fill('skipped')]);
});

test('no further test starts after the screen was closed', async () => {
  const { run, clock, asked, end } = open(SAMPLE_CONNECTION);
  void run();
  await clock.advance(300);
  end();
  await clock.advance(3000);
  expect(asked).toEqual(['serverInfo', 'connection']);
});

test.each<[string, Partial<NetworkTestResult> | undefined, NetworkTestId[]]>([
  ['no company', { host: '' }, NETWORK_TESTS.slice(0, -1)],
  ['no reference site', { site: '' }, ['connection', 'server']],
  ['no answer', undefined, NETWORK_TESTS.slice(0, -1)],
])('with %s, the tests that need it are left out', async (_, info, offered) => {
  const serverInfo = info && { ...SAMPLE_CONNECTION.serverInfo, ...info };
  const { clock, getState } = open({ serverInfo });
  await clock.advance(0);
  expect(getState().steps.map(({ id }) => id)).toEqual(offered);
});

test('if no test could be carried out, there is no verdict', async () => {
  const { run, clock, states, getState } = open({});
  void run();
  await clock.advance(3000);
  expect(states()).toEqual(Array(7).fill('info'));
  expect(networkVerdict(getState().steps)).toBeNull();
});
