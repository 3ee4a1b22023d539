/** Maps the elapsed part of an animation's duration to its progress. Both go from 0 to 1. */
export type Easing = (progress: number) => number;

/** The same as `cubic-bezier()` in CSS. */
function cubicBezierEasing(x1: number, y1: number, x2: number, y2: number): Easing {
  const along = (a: number, b: number, s: number) => ((1 - 3 * b + 3 * a) * s + (3 * b - 6 * a)) * s ** 2 + 3 * a * s;
  return (progress) => {
    if (progress <= 0) return 0;
    if (progress >= 1) return 1;
    let [low, high, at] = [0, 1, progress];
    for (let step = 0; step < 24; step++) {
      const x = along(x1, x2, at);
      if (Math.abs(x - progress) < 0.00001) break;
      if (x < progress) low = at;
      else high = at;
      at = (low + high) / 2;
    }
    return along(y1, y2, at);
  };
}

export const easeOut = cubicBezierEasing(0, 0, 0.58, 1);
export const easeInOut = cubicBezierEasing(0.42, 0, 0.58, 1);

/** Moves like a spring with this period in seconds: slightly beyond the target, and then back to it. */
export function springEasing(period = 1.1, damping = 0.8): { easing: Easing; duration: number } {
  const speed = (2 * Math.PI) / period;
  const swing = speed * Math.sqrt(1 - damping ** 2);
  return {
    duration: period * 1500,
    easing(progress) {
      const time = progress * period * 1.5;
      const rest = Math.cos(swing * time) + ((damping * speed) / swing) * Math.sin(swing * time);
      return 1 - Math.exp(-damping * speed * time) * rest;
    },
  };
}
