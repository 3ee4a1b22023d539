/** Decides which page of the introduction is shown, depending on the user's gestures. */

export type Direction = 'forward' | 'back';

interface PagerState {
  page: number;
  /** The previous page while it slides out, with the `turn` in which it was opened. */
  leaving: { page: number; turn: number } | null;
  direction: Direction;
  /** The number of pages that have been turned so far. */
  turn: number;
}

export const FIRST_PAGE: PagerState = { page: 0, leaving: null, direction: 'forward', turn: 0 };

export function turnTo(state: PagerState, page: number, pageCount: number): PagerState {
  if (page === state.page || page < 0 || page >= pageCount) return state;
  return {
    page,
    leaving: { page: state.page, turn: state.turn },
    direction: page > state.page ? 'forward' : 'back',
    turn: state.turn + 1,
  };
}

const SWIPE_THRESHOLD_PX = 48;
/** A touchpad gesture ends after this time without events. They continue after the fingers have left the touchpad. */
export const WHEEL_GESTURE_IDLE_MS = 220;

/** The distance of a touchpad gesture. Each gesture turns at most one page. */
interface WheelGesture {
  travel: number;
  fired: boolean;
}
export const NO_GESTURE: WheelGesture = { travel: 0, fired: false };

type WheelMove = Pick<WheelEvent, 'deltaX' | 'deltaY' | 'deltaMode'>;

export function followWheel(gesture: WheelGesture, move: WheelMove, pageWidth: number): WheelGesture {
  if (gesture.fired || Math.abs(move.deltaX) <= Math.abs(move.deltaY)) return gesture;
  const unit = [1, 16, pageWidth][move.deltaMode] ?? 1;
  const travel = gesture.travel + move.deltaX * unit;
  return { travel, fired: Math.abs(travel) >= SWIPE_THRESHOLD_PX };
}

/** The direction in which a drag turns the page; null while it is too short or too steep. */
export function dragDirection(x: number, y: number): Direction | null {
  if (Math.abs(x) < SWIPE_THRESHOLD_PX || Math.abs(x) <= Math.abs(y)) return null;
  return x < 0 ? 'forward' : 'back';
}
