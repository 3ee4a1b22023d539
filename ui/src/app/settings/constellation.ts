/** The slowly moving constellation behind the site promotion. */

interface Point {
  x0: number;
  y0: number;
  phase: number;
}

const SEED = 0x4f52564558n;
const POINT_COUNT = 34;

/** The same points on every start: a 64-bit linear congruential generator from a fixed seed. */
function generatePromoPoints(): readonly Point[] {
  let state = SEED;
  const next = () => {
    state = BigInt.asUintN(64, state * 6364136223846793005n + 1442695040888963407n);
    return Number(state >> 11n) / 2 ** 53;
  };
  return Array.from({ length: POINT_COUNT }, () => ({ x0: next(), y0: next(), phase: next() * 2 * Math.PI }));
}

const PROMO_POINTS = generatePromoPoints();

const promoPointPositions = (time: number, width: number, height: number): { x: number; y: number }[] =>
  PROMO_POINTS.map(({ x0, y0, phase }) => ({
    x: (x0 + 0.02 * Math.sin(0.3 * time + phase)) * width,
    y: (y0 + 0.02 * Math.cos(0.25 * time + phase)) * height,
  }));

export function drawPromoConstellation(
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
  time: number,
): void {
  const sky = context.createLinearGradient(0, 0, width, height);
  sky.addColorStop(0, '#0a2b33');
  sky.addColorStop(1, '#031217');
  context.fillStyle = sky;
  context.fillRect(0, 0, width, height);

  const points = promoPointPositions(time, width, height);
  const reach = 0.32 * Math.min(width, height);
  context.beginPath();
  points.forEach((from, index) => {
    for (const to of points.slice(index + 1)) {
      if ((from.x - to.x) ** 2 + (from.y - to.y) ** 2 >= reach ** 2) continue;
      context.moveTo(from.x, from.y);
      context.lineTo(to.x, to.y);
    }
  });
  context.strokeStyle = 'rgba(35, 212, 226, 0.1)';
  context.lineWidth = 0.7;
  context.stroke();

  points.forEach(({ x, y }, index) => {
    const twinkle = Math.sin(0.8 * time + (PROMO_POINTS[index]?.phase ?? 0));
    context.fillStyle = `rgba(35, 212, 226, ${0.25 + 0.2 * twinkle})`;
    context.beginPath();
    context.arc(x, y, 1.6, 0, 2 * Math.PI);
    context.fill();
  });
}
