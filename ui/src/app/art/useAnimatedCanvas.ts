import { type RefObject, useEffect } from 'react';
import { usePrefersLight, usePrefersReducedMotion } from '../kit/media.ts';
import { useDocumentVisible } from '../visibility.ts';
import { paintFrames } from './frames.ts';

/** Prepares an animation, and returns the function that paints a frame. Lengths are in CSS pixels. */
export type PrepareAnimation = (
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
) => (seconds: number) => void;

interface AnimatedCanvas {
  width: number;
  height: number;
  maxFps: number;
  /** The time, in seconds, of the frame that is shown while the animation is paused. */
  stillAt?: number;
  /** By default, the picture stops moving after some seconds, because it costs a large part of a processor core. */
  endless?: boolean;
}

const MOVING_MS = 10_000;

/** Animates a canvas. Paused while the window is hidden, and if the user prefers reduced motion. */
export function useAnimatedCanvas(
  canvas: RefObject<HTMLCanvasElement | null>,
  prepare: PrepareAnimation,
  { width, height, maxFps, stillAt = 0, endless = false }: AnimatedCanvas,
): void {
  const isLight = usePrefersLight();
  const isCalm = usePrefersReducedMotion();
  const isVisible = useDocumentVisible();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the colours depend on the colour scheme
  useEffect(() => {
    const target = canvas.current;
    const context = target?.getContext('2d');
    if (!target || !context || !width || !height) return;
    const ratio = window.devicePixelRatio || 1;
    target.width = Math.round(width * ratio);
    target.height = Math.round(height * ratio);
    context.scale(ratio, ratio);
    const paint = prepare(context, width, height);
    if (!isVisible || isCalm) return paint(stillAt);
    const stop = paintFrames(paint, maxFps);
    const end = endless ? undefined : setTimeout(stop, MOVING_MS);
    return () => {
      clearTimeout(end);
      stop();
    };
  }, [canvas, prepare, width, height, maxFps, stillAt, endless, isLight, isCalm, isVisible]);
}
