/** Paints now, and then up to `maxFps` times per second until the returned function is called. */
export function paintFrames(paint: (seconds: number) => void, maxFps = 60): () => void {
  const interval = 1000 / Math.min(60, Math.max(1, Number(maxFps) || 60));
  let last = performance.now();
  paint(last / 1000);
  let request = requestAnimationFrame(function frame(now) {
    request = requestAnimationFrame(frame);
    // Frames may come slightly early.
    if (now - last < interval - 1) return;
    last = now;
    paint(now / 1000);
  });
  return () => cancelAnimationFrame(request);
}
