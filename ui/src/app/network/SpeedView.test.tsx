import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { createTestRoot, inState, renderIn } from '../../testing/testRoot.tsx';
import { startLanguages } from '../i18n.ts';
import { SpeedView } from './SpeedView.tsx';

/** The texts in the chart: the upper end of its scale, and 0. */
const drawn: string[] = [];
/** The coordinates of the curves' pieces: two control points and the end, each from the left and from the top. */
const pieces: number[][] = [];
const context = new Proxy({} as RenderingContext, {
  get(_, name) {
    if (name === 'fillText') return (text: string) => drawn.push(text);
    if (name === 'bezierCurveTo') return (...piece: number[]) => pieces.push(piece);
    return () => ({ addColorStop() {} });
  },
  set: () => true,
});

beforeAll(async () => {
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(context);
  vi.stubGlobal(
    'Path2D',
    vi.fn(function path() {
      return context;
    }),
  );
  vi.stubGlobal(
    'ResizeObserver',
    vi.fn(function observer(tell: (entries: object[]) => void) {
      return { observe: () => tell([{ contentRect: { width: 400 } }]), disconnect() {} };
    }),
  );
  await startLanguages();
});
afterEach(cleanup);

const [KB, MB] = [1024, 1024 * 1024];

test('the speeds and the chart are those of the selected time, and disappear with the connection', () => {
  const root = createTestRoot();
  const { live } = root.network;
  const trafficSamples = [
    { at: 0, down: 10 * MB, up: 6 * MB },
    { at: 200_000, down: 0, up: 0 },
    { at: 299_000, down: 5 * MB, up: 3 * MB },
    { at: 300_000, down: 2 * MB, up: 7 * KB },
  ];
  const liveTraffic = { ...live.getState().liveTraffic, downloadBytesPerSec: 2 * MB, uploadBytesPerSec: 7 * KB };
  const network = inState(root.network, { statusTone: 'connected' });
  Object.assign(root, { network: { ...network, live: inState(live, { trafficSamples, liveTraffic }) } });
  renderIn(root, <SpeedView />);
  const speeds = () => screen.getAllByText(/^Peak/).map((peak) => peak.closest('.network-speed__row')?.textContent);
  expect(speeds()).toEqual(['DownloadPeak \u20665.0 MB/s\u20692.0 MB/s', 'UploadPeak \u20663.0 MB/s\u20697.0 KB/s']);
  expect(drawn.slice(-2)).toEqual(['6.0 MB/s', '0']);

  fireEvent.click(screen.getByRole('tab', { name: '10m' }));
  expect(speeds()).toEqual(['DownloadPeak \u206610.0 MB/s\u20692.0 MB/s', 'UploadPeak \u20666.0 MB/s\u20697.0 KB/s']);
  expect(drawn.slice(-2)).toEqual(['12.0 MB/s', '0']);
  // The computer has slept, but the curve still leads from the left to the right.
  expect(pieces.filter(([control = 0, , , , end = 0]) => control > end)).toEqual([]);

  act(() => network.setState({ ...network.getState(), statusTone: 'disconnected' }));
  screen.getByText('Connect to see live throughput.');
});
