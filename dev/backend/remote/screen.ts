import type { RdpInputEvent } from '../../../contract/endpoints/remoteSessions.ts';
import type { Clock } from '../../../ui/src/app/clock.ts';
import type { Pipe } from '../world.ts';
import { CELL, type Cells, COLUMNS, changedArea, drawScreen, ROWS, toPixels } from './cells.ts';
import { CODEC, createStream } from './h264.ts';
import type { Peer } from './peers.ts';

const FRAME_MS = 1000 / 30;
const CHOOSING_MS = 1500;
const RELEASE = 0x8000;
const BUTTONS = 0x7000;

/** A colleague's computer during a session: it sends its screen and reacts to input. */
export interface SharedScreen {
  steer(event: RdpInputEvent): void;
  stop(): void;
}

/** A Mac sends an H.264 stream once its user has chosen the screen; other computers send the changed pixels. */
export function shareScreen(clock: Clock, pipe: Pipe, { platform, display_name: name = '' }: Peer): SharedScreen {
  const isMac = platform === 'macos';
  const encode = createStream();
  const began = clock.elapsed();
  let pointer: { x: number; y: number; pressed: boolean } | null = null;
  let typed = '';
  let shown: Cells | null = null;
  let sequence = 0;
  let cancel = () => {};

  function begin(): void {
    pipe.send({ type: 'resize', w: COLUMNS * CELL, h: ROWS * CELL });
    if (isMac) pipe.send({ type: 'video_config', codec: CODEC, w: COLUMNS * CELL, h: ROWS * CELL });
    else pipe.send({ type: 'cursor', hidden: false, default: true });
    tick();
  }

  function tick(): void {
    // When the host is still busy with the previous picture, this one is skipped.
    if (!pipe.busy) {
      const cells = drawScreen({ seconds: (clock.elapsed() - began) / 1000, pointer, typed, name });
      if (isMac) sendStream(cells);
      else sendPixels(cells);
      shown = cells;
    }
    cancel = clock.after(FRAME_MS, tick);
  }

  function sendStream(cells: Cells): void {
    const { key, data } = encode(cells, shown === null);
    sequence += 1;
    pipe.send({ type: 'h264', seq: sequence, key, pts: Math.round((clock.elapsed() - began) * 1000) }, data);
  }

  function sendPixels(cells: Cells): void {
    const area = changedArea(shown, cells);
    if (!area) return;
    const [x, y, w, h] = [area.x, area.y, area.width, area.height].map((side) => side * CELL);
    pipe.send({ type: 'rect', x, y, w, h }, toPixels(cells, area));
  }

  if (isMac) {
    pipe.send({ type: 'notice', code: 'verification', value: '4821' });
    pipe.send({ type: 'notice', code: 'choosing_screen' });
    cancel = clock.after(CHOOSING_MS, begin);
  } else begin();

  return {
    steer(event) {
      if (event.kind === 'keyframe') shown = null;
      else if (event.kind === 'mouse') {
        const { flags, x, y } = event;
        pointer = { x, y, pressed: flags & BUTTONS ? (flags & RELEASE) !== 0 : (pointer?.pressed ?? false) };
      } else if ((event.flags & RELEASE) === 0) typed = type(typed, event.code);
    },
    stop() {
      cancel();
      pipe.close();
    },
  };
}

const SIGNS: Record<string, string> = {
  Space: ' ',
  Enter: '\n',
  Period: '.',
  Comma: ',',
  Minus: '-',
  Slash: '/',
  Equal: '=',
};

function type(text: string, code: string): string {
  if (code === 'Backspace') return text.slice(0, -1);
  return text + (SIGNS[code] ?? /^(?:Key|Digit)(.)$/.exec(code)?.[1] ?? '');
}
