/** Draws the picture of the accounts page: a company's devices in orbit around a secure centre. */

interface BeaconColours {
  /** Red, green and blue as in CSS: "35 212 226". */
  cyan: string;
  violet: string;
}

/** The radius is a fraction of the side, the speed is in radians per second. */
const ORBITS = [
  { radius: 0.25, speed: 0.5, devices: 2 },
  { radius: 0.34, speed: -0.32, devices: 3 },
  { radius: 0.43, speed: 0.2, devices: 4 },
];
const ARC = (70 * Math.PI) / 180;
const TURN = Math.PI * 2;

export function drawCompanyBeacon(
  context: CanvasRenderingContext2D,
  side: number,
  seconds: number,
  colours: BeaconColours,
): void {
  const centre = side / 2;
  const cyan = (alpha: number) => `rgb(${colours.cyan} / ${alpha})`;
  const violet = (alpha: number) => `rgb(${colours.violet} / ${alpha})`;
  const circle = (radius: number, from = 0, to = TURN) => {
    context.beginPath();
    context.arc(centre, centre, radius * side, from, to);
  };
  const glowing = (blur: number, colour: string, draw: () => void) => {
    context.shadowBlur = blur * side;
    context.shadowColor = colour;
    draw();
    context.shadowBlur = 0;
  };

  context.clearRect(0, 0, side, side);
  const glow = context.createRadialGradient(centre, centre, 0, centre, centre, centre);
  glow.addColorStop(0, cyan(0.16));
  glow.addColorStop(0.5, violet(0.06));
  glow.addColorStop(1, violet(0));
  context.fillStyle = glow;
  circle(0.5);
  context.fill();

  const pulse = (seconds / 3) % 1;
  context.lineWidth = 1.5;
  context.strokeStyle = cyan(0.45 * (1 - pulse));
  circle(0.17 + 0.31 * pulse);
  context.stroke();

  ORBITS.forEach(({ radius, speed, devices }, orbit) => {
    const colour = orbit === 1 ? violet : cyan;
    context.lineWidth = 1;
    context.strokeStyle = cyan(0.12);
    circle(radius);
    context.stroke();

    const start = seconds * speed + 2.1 * orbit;
    const trail = context.createConicGradient(start, centre, centre);
    trail.addColorStop(0, colour(0));
    trail.addColorStop(ARC / TURN, colour(1));
    // The line's round ends reach beyond the arc, and the one at the start has to be transparent.
    trail.addColorStop(0.5, colour(1));
    trail.addColorStop(0.5, colour(0));
    context.strokeStyle = trail;
    context.lineWidth = 0.012 * side;
    context.lineCap = 'round';
    circle(radius, start, start + ARC);
    glowing(0.04, cyan(0.7), () => context.stroke());

    context.fillStyle = colour(1);
    for (let device = 0; device < devices; device += 1) {
      const angle = -0.6 * seconds * speed + (TURN * device) / devices + orbit;
      context.beginPath();
      context.arc(
        centre + Math.cos(angle) * radius * side,
        centre + Math.sin(angle) * radius * side,
        0.014 * side,
        0,
        TURN,
      );
      context.fill();
    }
  });

  const rim = context.createLinearGradient(0.35 * side, 0.35 * side, 0.65 * side, 0.65 * side);
  rim.addColorStop(0, cyan(1));
  rim.addColorStop(1, violet(1));
  context.strokeStyle = rim;
  context.lineWidth = 0.01 * side;
  circle(0.15);
  glowing(0.06, cyan(0.8), () => context.stroke());
}
