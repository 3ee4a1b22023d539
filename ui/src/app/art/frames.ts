/** Paints at once and then on the display's frames, at most `maxFps` times a second, until it is called off. */
export function paintFrames(paint: (seconds: number) => void, maxFps = 60): () => void {
  const interval = 1000 / Math.min(60, Math.max(1, Number(maxFps) || 60));
  let last = performance.now();
  paint(last / 1000);
  let request = requestAnimationFrame(function frame(now) {
    request = requestAnimationFrame(frame);
    // The display's frames come a little early or late.
    if (now - last < interval - 1) return;
    last = now;
    paint(now / 1000);
  });
  return () => cancelAnimationFrame(request);
}
