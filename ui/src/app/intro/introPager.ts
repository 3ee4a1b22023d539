/** How the introduction turns its pages: from what the user does to which page shows. */

export type Direction = 'forward' | 'back';

interface PagerState {
  page: number;
  /** The page on its way out, with how it had come in. */
  leaving: { page: number; turn: number } | null;
  direction: Direction;
  /** Counts the turns. */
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
/** Stillness that ends a gesture on the touchpad, which goes on sending events long after the fingers left. */
export const WHEEL_GESTURE_IDLE_MS = 220;

/** The travel of one gesture; it turns one page, however far it goes on. */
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

/** Where a drag of the pointer leads, once it is long and level enough. */
export function dragDirection(x: number, y: number): Direction | null {
  if (Math.abs(x) < SWIPE_THRESHOLD_PX || Math.abs(x) <= Math.abs(y)) return null;
  return x < 0 ? 'forward' : 'back';
}
