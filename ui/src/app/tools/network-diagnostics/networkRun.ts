import {
  type DesktopBridge,
  type NetworkTestId,
  type NetworkTestResult,
  TESTS_WITHOUT_SITE,
} from '../../../../../contract/index.ts';
import { type Clock, delay } from '../../clock.ts';
import { createStore } from '../../store.ts';

/** In the order in which they run. */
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

/** Gives the user time to see which test is running. */
const TEST_STEP_DELAY_MS = 250;

export interface NetworkStep {
  id: NetworkTestId;
  /** `done` once there is a result. */
  state: 'waiting' | 'running' | 'skipped' | 'done';
  result?: NetworkTestResult;
}

interface NetworkRun {
  steps: readonly NetworkStep[];
  isRunning: boolean;
  isFinished: boolean;
  /** The host name of the reference site. Empty until the host process has reported it. */
  site: string;
}

const waiting = (ids: readonly NetworkTestId[]): NetworkStep[] => ids.map((id) => ({ id, state: 'waiting' }));

/** Runs the tests one after the other, for as long as the screen is open. */
export function createNetworkDiagnostics(runNetworkTest: DesktopBridge['runNetworkTest'] | undefined, clock: Clock) {
  const store = createStore<NetworkRun>({
    // The test of the company's server is added later, if there is a server.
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
