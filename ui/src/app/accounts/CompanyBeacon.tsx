import { useEffect, useRef } from 'react';
import { paintFrames } from '../art/frames.ts';
import { usePrefersLight, usePrefersReducedMotion } from '../kit/media.ts';
import { useWidth } from '../kit/useWidth.ts';
import { useDocumentVisible } from '../visibility.ts';
import { drawCompanyBeacon } from './companyBeacon.ts';

const FRAMES_A_SECOND = 30;
/** A moment at which the drawing looks well without moving. */
const STILL_AT = 1.2;

export function CompanyBeacon() {
  const canvas = useRef<HTMLCanvasElement>(null);
  const side = useWidth(canvas);
  const isLight = usePrefersLight();
  const moves = !usePrefersReducedMotion();
  const isVisible = useDocumentVisible();

  // biome-ignore lint/correctness/useExhaustiveDependencies: the colours are another scheme's
  useEffect(() => {
    const target = canvas.current;
    const context = target?.getContext('2d');
    if (!target || !context || side === 0) return;
    const ratio = window.devicePixelRatio || 1;
    target.width = target.height = Math.round(side * ratio);
    context.scale(ratio, ratio);
    const style = getComputedStyle(target);
    const colours = {
      cyan: style.getPropertyValue('--q-cyan-rgb') || '35 212 226',
      violet: style.getPropertyValue('--q-violet-rgb') || '90 95 239',
    };
    const paint = (seconds: number) => drawCompanyBeacon(context, side, seconds, colours);
    if (moves && isVisible) return paintFrames(paint, FRAMES_A_SECOND);
    paint(STILL_AT);
  }, [side, isLight, moves, isVisible]);
  return <canvas ref={canvas} className="accounts-art__canvas" />;
}
