import { type RefObject, useEffect } from 'react';
import { usePrefersLight, usePrefersReducedMotion } from '../kit/media.ts';
import { useDocumentVisible } from '../visibility.ts';
import { paintFrames } from './frames.ts';

/** Prepares a picture; the function that it returns paints one moment of it. Lengths are in CSS pixels. */
export type BeginPicture = (
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
) => (seconds: number) => void;

interface MovingCanvas {
  width: number;
  height: number;
  maxFps: number;
  /** The moment that stands while nothing moves. */
  stillAt?: number;
}

/** Keeps a canvas painted. The picture holds still while nobody sees it, and when motion is unwelcome. */
export function useMovingCanvas(
  canvas: RefObject<HTMLCanvasElement | null>,
  begin: BeginPicture,
  { width, height, maxFps, stillAt = 0 }: MovingCanvas,
): void {
  const isLight = usePrefersLight();
  const isCalm = usePrefersReducedMotion();
  const isVisible = useDocumentVisible();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the colours are another scheme's
  useEffect(() => {
    const target = canvas.current;
    const context = target?.getContext('2d');
    if (!target || !context || !width || !height) return;
    const ratio = window.devicePixelRatio || 1;
    target.width = Math.round(width * ratio);
    target.height = Math.round(height * ratio);
    context.scale(ratio, ratio);
    const paint = begin(context, width, height);
    if (isVisible && !isCalm) return paintFrames(paint, maxFps);
    paint(stillAt);
  }, [canvas, begin, width, height, maxFps, stillAt, isLight, isCalm, isVisible]);
}
