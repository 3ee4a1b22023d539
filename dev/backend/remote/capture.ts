import type { Clock } from '../../../ui/src/app/clock.ts';
import type { Dial, Pipe } from '../world.ts';
import type { Recording } from './fullHd.ts';

const LONGEST_RECORDING = 150;
/** The most that a video takes for a picture without changes. Moving text takes more than twice as much. */
const UNCHANGED_BYTES = 400;
/** The host needs this time to open the socket of a session after it hears of it. */
export const HOST_LISTENS_MS = 200;

/** What the viewer has received of this computer's screen so far. */
interface CaptureReport {
  config: { w: number; h: number } | null;
  region: Record<string, unknown> | null;
  error: Record<string, unknown> | null;
  pictures: number;
  /** The pictures that show something new. */
  changes: number;
  keyPictures: number;
  bytes: number;
  /** Over the last second. */
  perSecond: number;
}

export interface ViewingMac {
  readonly report: CaptureReport;
  /** The first pictures, which can be played back. */
  readonly recording: Recording;
  askForKeyFrame(): void;
  stop(): void;
}

/** Simulates a Mac that views this computer's screen and acknowledges every picture immediately. */
export function watchCapture(clock: Clock, dial: Dial, sessionId: string): ViewingMac {
  const name = `orvexScreenCapture-${sessionId}`;
  const report: CaptureReport = {
    config: null,
    region: null,
    error: null,
    pictures: 0,
    changes: 0,
    keyPictures: 0,
    bytes: 0,
    perSecond: 0,
  };
  const recording: Recording = [];
  let times: number[] = [];
  let frames: Pipe | null = null;
  let control: Pipe | null = null;

  const cancel = clock.after(HOST_LISTENS_MS, () => {
    frames = dial(name, ({ type, ...fields }, payload) => {
      if (type === 'config') report.config = fields as CaptureReport['config'];
      if (type === 'region' || type === 'error') report[type] = fields;
      if (type !== 'frame') return;
      report.pictures += 1;
      report.changes += payload.length > UNCHANGED_BYTES ? 1 : 0;
      report.keyPictures += fields.key ? 1 : 0;
      report.bytes += payload.length;
      if (recording.length < LONGEST_RECORDING)
        recording.push({ key: Boolean(fields.key), data: new Uint8Array(payload) });
      times = [...times.filter((time) => time > clock.elapsed() - 1000), clock.elapsed()];
      report.perSecond = times.length;
      control?.send({ type: 'ack', seq: fields.seq });
    });
    frames.send({ type: 'hello', role: 'frames' });
    control = dial(name);
    control.send({ type: 'hello', role: 'control' });
  });
  return {
    report,
    recording,
    askForKeyFrame: () => control?.send({ type: 'keyframe' }),
    stop() {
      cancel();
      frames?.close();
      control?.close();
    },
  };
}
