import {
  type DesktopBridge,
  type NetworkTestId,
  type NetworkTestResult,
  TESTS_WITHOUT_SITE,
} from '../../../../../contract/index.ts';
import { type Clock, delay } from '../../clock.ts';
import { createStore } from '../../store.ts';

/** In their order. */
export const NETWORK_TESTS: readonly NetworkTestId[] = [
  'connection',
  'lookups',
  'honestAnswers',
  'roundTrip',
  'secureConnections',
  'plainTraffic',
  'proxy',
  'server',
];

/** Long enough to see which test runs. */
const TEST_STEP_DELAY_MS = 250;

export interface NetworkStep {
  id: NetworkTestId;
  /** `done` once there is a result. */
  state: 'waiting' | 'running' | 'skipped' | 'done';
  result?: NetworkTestResult;
}

export interface NetworkRun {
  steps: readonly NetworkStep[];
  isRunning: boolean;
  isFinished: boolean;
  /** The reference site's host name; empty until the host has told it. */
  site: string;
}

const waiting = (ids: readonly NetworkTestId[]): NetworkStep[] => ids.map((id) => ({ id, state: 'waiting' }));

/** Runs the tests one after the other, for as long as somebody watches. */
export function createNetworkDiagnostics(runNetworkTest: DesktopBridge['runNetworkTest'] | undefined, clock: Clock) {
  const store = createStore<NetworkRun>({
    // The company's server joins them once there is known to be one.
    steps: waiting(NETWORK_TESTS.filter((id) => id !== 'server')),
    isRunning: false,
    isFinished: false,
    site: '',
  });
  let isWatched = false;
  const update = (change: Partial<NetworkRun>) => store.setState({ ...store.getState(), ...change });
  const offered = () => store.getState().steps.map(({ id }) => id);
  const updateStep = (step: NetworkStep) =>
    update({ steps: store.getState().steps.map((old) => (old.id === step.id ? step : old)) });

  async function offerSteps(): Promise<void> {
    const info = await runNetworkTest?.({ test: 'serverInfo' }).catch(() => null);
    if (!info) return;
    const { steps } = store.getState();
    const isOffered = (id: NetworkTestId) =>
      id === 'server' ? Boolean(info.host) : info.site !== '' || TESTS_WITHOUT_SITE.includes(id);
    update({
      site: info.site ?? '',
      steps: NETWORK_TESTS.filter(isOffered).map(
        (id) => steps.find((step) => step.id === id) ?? { id, state: 'waiting' },
      ),
    });
  }

  return {
    ...store,

    watch(): () => void {
      isWatched = true;
      void offerSteps();
      return () => {
        isWatched = false;
      };
    },

    async run(): Promise<void> {
      if (store.getState().isRunning || !runNetworkTest) return;
      update({ isRunning: true, isFinished: false, steps: waiting(offered()) });
      for (const id of NETWORK_TESTS) {
        if (!offered().includes(id)) continue;
        updateStep({ id, state: 'running' });
        await delay(TEST_STEP_DELAY_MS, clock);
        if (!isWatched) return;
        const result = await runNetworkTest({ test: id }).catch((): NetworkTestResult => ({ status: 'info' }));
        if (!isWatched) return;
        updateStep({ id, state: 'done', result });
        if (id === 'connection' && result.status === 'failed') {
          update({ steps: store.getState().steps.map((step) => (step.result ? step : { ...step, state: 'skipped' })) });
          break;
        }
      }
      update({ isRunning: false, isFinished: true });
    },
  };
}
