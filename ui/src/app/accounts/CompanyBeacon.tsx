import { useRef } from 'react';
import { type PrepareAnimation, useAnimatedCanvas } from '../art/useAnimatedCanvas.ts';
import { useWidth } from '../kit/useWidth.ts';
import { drawCompanyBeacon } from './drawCompanyBeacon.ts';

const MAX_FPS = 30;
/** The time, in seconds, at which the picture looks best when it does not move. */
const STILL_AT = 1.2;

const prepareBeacon: PrepareAnimation = (context, side) => {
  const style = getComputedStyle(context.canvas);
  const colours = {
    cyan: style.getPropertyValue('--q-cyan-rgb') || '35 212 226',
    violet: style.getPropertyValue('--q-violet-rgb') || '90 95 239',
  };
  return (seconds) => drawCompanyBeacon(context, side, seconds, colours);
};

export function CompanyBeacon() {
  const canvas = useRef<HTMLCanvasElement>(null);
  const side = useWidth(canvas);
  useAnimatedCanvas(canvas, prepareBeacon, { width: side, height: side, maxFps: MAX_FPS, stillAt: STILL_AT });
  return <canvas ref={canvas} className="accounts-art__canvas" />;
}
