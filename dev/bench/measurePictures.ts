import { startRealPlatform } from '../../platform/testing/realPlatform.ts';

const FULL_HD = 1920 * 1080 * 4;
const PICTURES = 60;

/** Measures how many raw full-HD pictures per second the bridge carries in each direction. */
export async function measurePictures(): Promise<{ toPage: number; toHost: number }> {
  const real = await startRealPlatform();
  real.host.request = async () => true;
  const window = await real.open('<script>count = 0; desktopBridge.on("rdp-frame", () => count++)</script>', {
    bridge: true,
  });
  const arrived = window.run(`new Promise((done) => {
    const look = () => (count === ${PICTURES} ? done() : setTimeout(look, 1));
    look();
  })`);
  const pixels = new Uint8Array(FULL_HD);
  const began = performance.now();
  const picture = { sessionId: 's', type: 'rect', x: 0, y: 0, w: 1920, h: 1080, pixels } as const;
  for (let number = 0; number < PICTURES; number += 1) window.send('rdp-frame', picture);
  await arrived;
  const toPage = (PICTURES * 1000) / (performance.now() - began);

  const took = await window.run(`(async () => {
    const pixels = new Uint8Array(${FULL_HD});
    const began = performance.now();
    await Promise.all(Array.from({ length: ${PICTURES} }, () => desktopBridge.requestEndpoint({ pixels })));
    return performance.now() - began;
  })()`);
  await real.close();
  return { toPage, toHost: (PICTURES * 1000) / Number(took) };
}
