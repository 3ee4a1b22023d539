import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { HandIcon, type IconComponent, NetworkIcon, SecurityIcon } from '../kit/icons.ts';
import { usePrefersLight } from '../kit/media.ts';
import { classNames } from '../kit/tones.ts';
import { createEmblemPainter, EMBLEM_PALETTE } from './emblemPainter.ts';
import { type PrepareAnimation, useAnimatedCanvas } from './useAnimatedCanvas.ts';

const EMBLEM_ICONS: Record<string, IconComponent> = {
  shieldCheck: SecurityIcon,
  network: NetworkIcon,
  hand: HandIcon,
};

interface CircuitShieldEmblemProps {
  /** A name in `EMBLEM_ICONS` or an icon; without one the shield shows its keyhole. */
  emblem?: string | IconComponent | null;
  className?: string;
  maxFps?: number;
  /** Keeps moving, for as long as the user waits. */
  endless?: boolean;
}

/** The animated shield, as large as its box allows. */
export function CircuitShieldEmblem({ emblem = null, className, maxFps = 60, endless }: CircuitShieldEmblemProps) {
  const box = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const side = useSquareSide(box);
  const dark = !usePrefersLight();
  const Icon = typeof emblem === 'string' ? EMBLEM_ICONS[emblem] : emblem;
  const keyhole = !Icon;

  const prepare: PrepareAnimation = useCallback(
    (context) => {
      const paint = createEmblemPainter({ side, dpr: window.devicePixelRatio || 1, dark, keyhole });
      return (seconds) => paint(context, seconds);
    },
    [side, dark, keyhole],
  );
  useAnimatedCanvas(canvas, prepare, { width: side, height: side, maxFps, endless });

  return (
    <div ref={box} className={classNames('circuit-shield', className)} dir="ltr" aria-hidden="true">
      {side > 0 && (
        <div className="circuit-shield__square" style={{ width: side, height: side }}>
          <canvas ref={canvas} className="circuit-shield__canvas" />
          {Icon && (
            <span className="circuit-shield__emblem" style={iconStyle(side)}>
              <Icon size="100%" />
            </span>
          )}
        </div>
      )}
    </div>
  );
}

const iconStyle = (side: number) => ({
  width: 0.088 * side,
  height: 0.088 * side,
  color: EMBLEM_PALETTE.core,
  filter: `drop-shadow(0 0 ${(0.04 * side).toFixed(2)}px ${EMBLEM_PALETTE.neon})`,
});

/** The side of the largest square that fits into a box, in whole pixels. Updated when the box changes its size. */
function useSquareSide(box: RefObject<HTMLElement | null>): number {
  const [side, setSide] = useState(0);
  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    const measure = () => {
      const { width, height } = element.getBoundingClientRect();
      setSide(Math.floor(Math.min(width, height)));
    };
    measure();
    if (!globalThis.ResizeObserver) return;
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [box]);
  return side;
}
