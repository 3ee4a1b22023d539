import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStreamDecoder } from './streamDecoder.ts';

/** A decoder that outputs its pictures when `show` is called. */
class FakeDecoder {
  static made: FakeDecoder[] = [];
  static refuses = false;
  state = 'unconfigured';
  queue: { type: string; timestamp: number }[] = [];
  ondequeue = () => {};
  readonly init: VideoDecoderInit;
  constructor(init: VideoDecoderInit) {
    this.init = init;
    FakeDecoder.made.push(this);
  }
  get decodeQueueSize() {
    return this.queue.length;
  }
  configure() {
    if (FakeDecoder.refuses) throw new TypeError('No such codec');
    this.state = 'configured';
  }
  decode(chunk: FakeDecoder['queue'][number]) {
    this.queue.push(chunk);
  }
  close() {
    this.state = 'closed';
    this.queue = [];
  }
  show() {
    for (const { timestamp } of this.queue.splice(0))
      this.init.output({ timestamp, close: () => {} } as unknown as VideoFrame);
    this.ondequeue();
  }
  break(name = 'EncodingError') {
    this.close();
    this.init.error(Object.assign(new Error(name), { name }) as DOMException);
  }
}

const around = { draw: vi.fn(), askForKeyFrame: vi.fn(), fail: vi.fn(), taken: vi.fn() };
let decoder: ReturnType<typeof createStreamDecoder>;
beforeEach(() => {
  vi.clearAllMocks();
  FakeDecoder.made = [];
  FakeDecoder.refuses = false;
  vi.stubGlobal('VideoDecoder', FakeDecoder);
  vi.stubGlobal('EncodedVideoChunk', Object);
  decoder = createStreamDecoder(around);
});
afterEach(() => void vi.unstubAllGlobals());

const newest = () => FakeDecoder.made.at(-1) as FakeDecoder;
const take = (pts: number, key = false) =>
  decoder.take({ sessionId: 's', type: 'h264', seq: pts, key, pts, data: new Uint8Array(1) });
const taken = () => around.taken.mock.calls.reduce((sum, [count]) => sum + count, 0);

test('decoding starts with a key frame, and pictures are reported when they have left the queue', () => {
  take(1, true);
  decoder.configure('avc1');
  take(2);
  expect([newest().queue, taken()]).toEqual([[], 2]);
  take(3, true);
  take(4);
  expect([newest().queue.length, taken()]).toEqual([2, 2]);
  newest().show();
  expect([around.draw.mock.calls.length, taken()]).toEqual([2, 4]);
});

test('after an error, decoding continues with the next key frame, but three errors in a row end it', () => {
  decoder.configure('avc1');
  const fault = () => {
    take(1, true);
    newest().break();
    take(2);
  };
  fault();
  fault();
  take(3, true);
  newest().show();
  expect([around.askForKeyFrame.mock.calls.length, around.fail.mock.calls.length]).toEqual([2, 0]);
  for (const _time of [1, 2, 3]) fault();
  expect([around.askForKeyFrame.mock.calls.length, around.fail.mock.calls.length]).toEqual([4, 1]);
  expect(taken()).toBe(11);
});

test.each([
  [
    'a codec that is refused at once',
    () => {
      FakeDecoder.refuses = true;
      decoder.configure('avc1');
    },
  ],
  ['no codec', () => decoder.configure('')],
  [
    'a codec that is refused later',
    () => {
      decoder.configure('avc1');
      newest().break('NotSupportedError');
    },
  ],
])('a stream with %s cannot be shown', (_name, begin) => {
  begin();
  expect([around.fail.mock.calls.length, around.askForKeyFrame.mock.calls.length]).toEqual([1, 0]);
  take(1, true);
  expect(taken()).toBe(1);
});
