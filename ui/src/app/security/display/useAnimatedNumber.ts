import { useEffect, useState } from 'react';
import { prefersReducedMotion } from '../../kit/media.ts';
import { type Easing, easeInOut } from './easing.ts';

export interface Glide {
  /** Milliseconds, like `delay`. */
  duration?: number;
  delay?: number;
  easing?: Easing;
}

interface AnimatedNumber {
  value: number;
  /** Starts from the value that is shown at that time. */
  animateTo(target: number, glide?: Glide): void;
  setNow(value: number): void;
}

/** A number that moves gradually to its target, or at once if the user prefers reduced motion. */
export function useAnimatedNumber(initial = 0): AnimatedNumber {
  const [value, show] = useState(initial);
  const [motion] = useState(() => createMotion(initial, show));
  useEffect(() => motion.stop, [motion]);
  return { value, animateTo: motion.animateTo, setNow: motion.setNow };
}

function createMotion(initial: number, show: (value: number) => void) {
  let shown = initial;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let frame = 0;

  const stop = () => {
    clearTimeout(timer);
    cancelAnimationFrame(frame);
  };
  const draw = (value: number) => {
    shown = value;
    show(value);
  };
  const setNow = (value: number) => {
    stop();
    draw(value);
  };
  const glide = (target: number, duration: number, easing: Easing) => {
    const origin = shown;
    const start = performance.now();
    frame = requestAnimationFrame(function step(now) {
      const progress = Math.min(1, Math.max(0, now - start) / duration);
      if (progress < 1) frame = requestAnimationFrame(step);
      draw(progress < 1 ? origin + (target - origin) * easing(progress) : target);
    });
  };
  return {
    stop,
    setNow,
    animateTo(target: number, { duration = 450, delay = 0, easing = easeInOut }: Glide = {}) {
      if (duration <= 0 || target === shown || prefersReducedMotion()) return setNow(target);
      stop();
      if (delay > 0) timer = setTimeout(glide, delay, target, duration, easing);
      else glide(target, duration, easing);
    },
  };
}
