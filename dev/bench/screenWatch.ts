import { setTimeout as sleep } from 'node:timers/promises';
import x11, { type Display } from 'x11';
import { answer } from '../../platform/x11/connection.ts';

declare module 'x11' {
  interface XClient {
    GetImage(
      format: number,
      from: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      answer: (error: Error | null, image: { data: Buffer }) => void,
    ): void;
  }
}

/** Detects from outside whether a page is visible in the middle of the screen. */
interface ScreenWatch {
  /** Waits until more than a window's background is drawn there. Returns false after a timeout. */
  painted(withinMs: number): Promise<boolean>;
  empty(): Promise<void>;
  close(): void;
}

const MIDDLE = [170, 150, 300, 400] as const;
const Z_PIXMAP = 2;
const ALL_PLANES = 0xffffffff;
/** Even plain text has more colours than this, because of anti-aliasing. */
const BLANK_COLOURS = 8;

export async function watchScreen(display: string): Promise<ScreenWatch> {
  const { client, screen } = await answer<Display>((done) => x11.createClient({ display }, done));
  const root = screen[0]?.root ?? 0;

  async function isPainted(): Promise<boolean> {
    const { data } = await answer<{ data: Buffer }>((done) =>
      client.GetImage(Z_PIXMAP, root, ...MIDDLE, ALL_PLANES, done),
    );
    const pixels = new Uint32Array(data.buffer.slice(data.byteOffset, data.byteOffset + data.byteLength));
    return new Set(pixels).size > BLANK_COLOURS;
  }
  return {
    async painted(withinMs) {
      const deadline = performance.now() + withinMs;
      while (!(await isPainted())) {
        if (performance.now() > deadline) return false;
        await sleep(4);
      }
      return true;
    },
    async empty() {
      while (await isPainted()) await sleep(20);
    },
    close: () => client.terminate(),
  };
}
