import type { Clock } from '../../../ui/src/app/clock.ts';
import type { Pipe } from '../world.ts';
import type { SharedScreen } from './screen.ts';

const [WIDTH, HEIGHT] = [1920, 1080];
const FRAME_MS = 1000 / 30;

/** Encoded pictures, starting with a key frame. */
export type Recording = { key: boolean; data: Uint8Array }[];

/**
 * For measuring: a full-HD screen that changes completely 30 times a second. Each picture contains the time at which it
 * was sent: in the time stamp of the stream, or in the colour of the first pixel. Without a recording it sends pixels.
 */
export function playFullHd(clock: Clock, pipe: Pipe, recording: Recording): SharedScreen {
  const pixels = new Uint8Array(WIDTH * HEIGHT * 4).fill(200);
  let due = clock.now();
  let sent = 0;
  /** The number of the picture at which the recording last started over. */
  let start = 0;
  let cancel = () => {};

  function tick(): void {
    // Pictures that queue up here would count as the client's delay.
    if (pipe.busy) {
      cancel = clock.after(1, tick);
      return;
    }
    const now = clock.now();
    const next = recording[(sent - start) % recording.length];
    if (next) pipe.send({ type: 'h264', seq: sent, key: next.key, pts: now * 1000 }, next.data);
    else {
      pixels.set([now & 255, (now >> 8) & 255, (now / 65_536) & 255]);
      pipe.send({ type: 'rect', x: 0, y: 0, w: WIDTH, h: HEIGHT }, pixels);
    }
    sent += 1;
    due = Math.max(due + FRAME_MS, now);
    cancel = clock.after(due - now, tick);
  }

  pipe.send({ type: 'resize', w: WIDTH, h: HEIGHT });
  if (recording.length > 0) pipe.send({ type: 'video_config', codec: 'avc1.42E028', w: WIDTH, h: HEIGHT });
  tick();
  return {
    steer({ kind }) {
      if (kind === 'keyframe') start = sent;
    },
    stop() {
      cancel();
      pipe.close();
    },
  };
}
