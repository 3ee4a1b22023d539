/** Draws the shield emblem. The parts that do not move are drawn once into layers, which each frame copies. */
import {
  EMBLEM_BIT_ROWS,
  emblemCircuitTraces,
  emblemSlicePolyline,
  KEYHOLE_OUTLINE,
  type Polyline,
  polylineLengths,
  SHIELD_OUTLINE,
} from './emblemShape.ts';

export const EMBLEM_PALETTE = {
  neon: '#23d4e2',
  core: '#bffaff',
  faceTop: '#082936',
  faceBottom: '#030f17',
  ink: '#000000',
  lightTrace: '#007a8c',
  lightPulse: '#00a3b5',
} as const;

const { neon, core, faceTop, faceBottom, ink, lightTrace, lightPulse } = EMBLEM_PALETTE;

/** Only the circuit depends on the colour scheme; the shield is always dark. */
const emblemThemeColours = (dark: boolean) =>
  dark
    ? { trace: neon, pulse: neon, traceOpacity: 0.42, ringOpacity: 0.75, glow: 1 }
    : { trace: lightTrace, pulse: lightPulse, traceOpacity: 0.5, ringOpacity: 0.8, glow: 0.55 };

interface EmblemOptions {
  /** In CSS pixels. */
  side: number;
  /** Device pixels per CSS pixel. */
  dpr: number;
  dark: boolean;
  /** Draws a keyhole in the middle. Otherwise, there is a disc for an icon. */
  keyhole: boolean;
}

/** Paints one frame, in CSS pixels. */
type EmblemPaint = (context: CanvasRenderingContext2D, seconds: number) => void;

const PULSE_LENGTH = 0.16;
const tracesWithLengths = emblemCircuitTraces.map((trace) => ({ trace, lengths: polylineLengths(trace) }));

export function createEmblemPainter({ side, dpr, dark, keyhole }: EmblemOptions): EmblemPaint {
  const colours = emblemThemeColours(dark);
  const blur = (share: number) => 2 * share * side * dpr;
  const shield = scaledPath(SHIELD_OUTLINE, side);
  const fontSize = 0.026 * side;
  const lineHeight = 1.3 * fontSize;
  const stripHeight = EMBLEM_BIT_ROWS.length * lineHeight;

  const traces = layer(side, side, dpr, (context) => {
    for (const trace of emblemCircuitTraces) {
      context.strokeStyle = withOpacity(colours.trace, colours.traceOpacity);
      context.lineWidth = 0.0042 * side;
      context.stroke(linePath(trace, side));

      const [x, y] = trace.at(-1) ?? [0, 0];
      context.strokeStyle = withOpacity(colours.trace, colours.ringOpacity);
      context.lineWidth = 0.004 * side;
      context.stroke(circlePath(x * side, y * side, 0.0095 * side));
    }
  });

  const digits = layer(side, stripHeight, dpr, (context) => {
    context.font = `500 ${fontSize}px "Cascadia Mono", Consolas, "Roboto Mono", ui-monospace, monospace`;
    context.textAlign = 'center';
    context.textBaseline = 'middle';
    context.fillStyle = withOpacity(neon, 0.38);
    EMBLEM_BIT_ROWS.forEach((row, index) => {
      context.fillText(row, side / 2, (index + 0.5) * lineHeight);
    });
  });

  const face = layer(side, side, dpr, (context) => {
    const middle = side / 2;
    context.save();
    context.clip(shield);
    const light = context.createRadialGradient(middle, middle, 0, middle, middle, 0.17 * side);
    light.addColorStop(0, withOpacity(neon, 0.45));
    light.addColorStop(1, withOpacity(neon, 0));
    context.fillStyle = light;
    context.fill(circlePath(middle, middle, 0.17 * side));
    context.restore();

    context.lineJoin = 'round';
    glow(context, withOpacity(neon, 0.9 * colours.glow), blur(0.03));
    context.strokeStyle = neon;
    context.lineWidth = 0.012 * side;
    context.stroke(shield);
    glow(context, 'transparent', 0);
    context.strokeStyle = core;
    context.lineWidth = 0.004 * side;
    context.stroke(shield);

    const centre = keyhole ? linePath(KEYHOLE_OUTLINE, side) : circlePath(middle, middle, 0.085 * side);
    centre.closePath();
    glow(context, neon, blur(0.02));
    context.fillStyle = keyhole ? ink : withOpacity(ink, 0.85);
    context.fill(centre);
    if (keyhole) glow(context, 'transparent', 0);
    context.strokeStyle = withOpacity(neon, keyhole ? 0.35 : 0.9);
    context.lineWidth = (keyhole ? 0.003 : 0.005) * side;
    context.stroke(centre);
  });

  return (context, seconds) => {
    context.clearRect(0, 0, side, side);
    context.drawImage(traces, 0, 0, side, side);

    context.save();
    context.lineCap = 'round';
    context.lineJoin = 'round';
    context.lineWidth = 0.007 * side;
    context.strokeStyle = withOpacity(colours.pulse, 0.95);
    glow(context, withOpacity(colours.pulse, colours.glow), blur(0.012));
    tracesWithLengths.forEach(({ trace, lengths }, index) => {
      const head = fraction(0.32 * seconds + 0.137 * index) * 1.15;
      if (head > 1) return;
      const pulse = emblemSlicePolyline(trace, head - PULSE_LENGTH, head, lengths);
      if (pulse.length > 1) context.stroke(linePath(pulse, side));
    });
    context.restore();

    context.save();
    const depth = context.createLinearGradient(0, 0.24 * side, 0, 0.79 * side);
    depth.addColorStop(0, faceTop);
    depth.addColorStop(1, faceBottom);
    context.fillStyle = depth;
    context.fill(shield);
    context.clip(shield);
    const scrolled = (1.4 * fontSize * seconds) % stripHeight;
    const top = 0.23 * side - lineHeight / 2 - scrolled;
    context.drawImage(digits, 0, top, side, stripHeight);
    context.drawImage(digits, 0, top + stripHeight, side, stripHeight);
    context.restore();

    context.drawImage(face, 0, 0, side, side);
  };
}

function layer(
  width: number,
  height: number,
  dpr: number,
  draw: (context: CanvasRenderingContext2D) => void,
): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width * dpr));
  canvas.height = Math.max(1, Math.round(height * dpr));
  const context = canvas.getContext('2d');
  context?.scale(dpr, dpr);
  if (context) draw(context);
  return canvas;
}

function glow(context: CanvasRenderingContext2D, colour: string, width: number): void {
  context.shadowColor = colour;
  context.shadowBlur = width;
}

function scaledPath(outline: string, side: number): Path2D {
  const path = new Path2D();
  path.addPath(new Path2D(outline), new DOMMatrix([side, 0, 0, side, 0, 0]));
  return path;
}

function linePath(line: Polyline, side: number): Path2D {
  const path = new Path2D();
  for (const [x, y] of line) path.lineTo(x * side, y * side);
  return path;
}

function circlePath(x: number, y: number, radius: number): Path2D {
  const path = new Path2D();
  path.arc(x, y, radius, 0, 2 * Math.PI);
  return path;
}

const fraction = (value: number): number => value - Math.floor(value);

/** `#rrggbb` with an opacity. */
function withOpacity(hex: string, opacity: number): string {
  const [red, green, blue] = [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16));
  return `rgb(${red} ${green} ${blue} / ${opacity})`;
}
