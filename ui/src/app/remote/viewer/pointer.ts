import type { RdpInputEvent } from '../../../../../contract/endpoints/remoteSessions.ts';
import type { Clock } from '../../clock.ts';

const MOVE = 0x0800;
const DOWN = 0x8000;
const WHEEL = 0x0200;
const TOWARDS_USER = 0x0100;
const MOST_WHEEL = 255;
/** Of the browser's buttons: the left, the middle and the right one. */
const BUTTONS = [0x1000, 0x4000, 0x2000];
const LATE_MS = 500;

export interface Point {
  x: number;
  y: number;
}
export interface ScreenSize {
  width: number;
  height: number;
}
type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

/** The place on the other computer's screen, which stands whole and in the middle of its box. */
export function toRemotePoint(at: Point, box: Box, screen: ScreenSize): Point | null {
  const scale = Math.min(box.width / screen.width, box.height / screen.height);
  if (!(scale > 0 && Number.isFinite(scale))) return null;
  const along = (offset: number, room: number, length: number) =>
    Math.min(length - 1, Math.max(0, Math.round((offset - (room - length * scale) / 2) / scale)));
  return {
    x: along(at.x - box.left, box.width, screen.width),
    y: along(at.y - box.top, box.height, screen.height),
  };
}

/** The pointer on the other computer. Of its moves only the newest counts: one is under way at a time. */
export function createPointer(send: (event: RdpInputEvent) => Promise<void>, clock: Clock) {
  let pendingMove: Point | null = null;
  let moveInFlight = false;
  let closed = false;
  const held = new Map<number, Point>();

  const tell = (flags: number, { x, y }: Point) => send({ kind: 'mouse', flags, x, y });

  function pace(): void {
    if (moveInFlight || closed || !pendingMove) return;
    const move = pendingMove;
    pendingMove = null;
    moveInFlight = true;
    let isOver = false;
    const goOn = () => {
      if (isOver) return;
      isOver = true;
      stopWaiting();
      moveInFlight = false;
      pace();
    };
    const stopWaiting = clock.after(LATE_MS, goOn);
    void tell(MOVE, move).then(goOn);
  }

  /** What is done happens where the pointer was last seen. */
  function act(flags: number, at: Point): void {
    if (pendingMove) void tell(MOVE, pendingMove);
    pendingMove = null;
    void tell(flags, at);
  }

  return {
    move(to: Point): void {
      pendingMove = to;
      for (const button of held.keys()) held.set(button, to);
      pace();
    },
    press(button: number, at: Point): void {
      const flag = BUTTONS[button];
      if (!flag) return;
      held.set(flag, at);
      act(flag | DOWN, at);
    },
    release(button: number, at: Point): void {
      const flag = BUTTONS[button];
      // One that was let go already must not be so twice: that alone opens menus.
      if (flag && held.delete(flag)) act(flag, at);
    },
    releaseAll(): void {
      for (const [flag, at] of held) act(flag, at);
      held.clear();
    },
    /** `way` is positive towards the user. */
    turnWheel(way: number, at: Point): void {
      const amount = Math.min(MOST_WHEEL, Math.abs(Math.round(way)));
      if (amount > 0) act(WHEEL | (way > 0 ? TOWARDS_USER : 0) | amount, at);
    },
    close(): void {
      closed = true;
      pendingMove = null;
    },
  };
}
