import { beforeEach, expect, test, vi } from 'vitest';
import { CHOSEN_BY_USER, type DesktopBridge, type OScreenControlMessage } from '../../../../../contract/index.ts';
import { type CaptureEnvironment, createOScreenCaptureEncoder } from './captureEncoder.ts';
import { captureBitrate, captureOutputSize, h264CodecCandidates } from './h264.ts';

const size = (width: number, height: number) => ({ width, height });

test.each([
  [size(1920, 1080), ['avc1.42E028', 'avc1.4D0028', 'avc1.640028'], 6_220_800],
  [size(1280, 720), ['avc1.42E01F', 'avc1.4D001F', 'avc1.64001F'], 2_764_800],
  [size(640, 480), ['avc1.42E01F', 'avc1.4D001F', 'avc1.64001F'], 1_500_000],
  [size(1920, 1200), ['avc1.42E032', 'avc1.4D0032', 'avc1.640032'], 6_912_000],
])('a picture of %j is encoded as %j', (picture, codecs, bitrate) => {
  expect([h264CodecCandidates(picture), captureBitrate(picture)]).toEqual([codecs, bitrate]);
});

test.each([
  [size(1920, 1080), size(1920, 1080)],
  [size(1367, 769), size(1366, 768)],
  [size(3840, 2160), size(1920, 1080)],
  [size(1080, 1920), size(606, 1080)],
  [size(5000, 1), size(1920, 2)],
])('a screen of %j is sent as %j', (screen, sent) => {
  expect(captureOutputSize(screen, size(1920, 1080))).toEqual(sent);
});

// ---- The capture, with a simulated screen and encoder ----

interface Picture extends ReturnType<typeof size> {
  name: string;
}
let now: number;
let tick: () => void;
let control: (message: OScreenControlMessage) => void;
let give: (picture: Picture | null) => Promise<void>;
let open: Set<object>;
let sent: Record<string, unknown>[];
/** The pictures in the queue of the encoder. */
let encoding: { name: string; keyFrame: boolean }[];
let encoderInit: VideoEncoderInit;
/** Whether the next pictures differ from the ones before them. */
let changes: boolean;
let accepted: (config: VideoEncoderConfig) => boolean;
let env: CaptureEnvironment;
let api: DesktopBridge['oscreenCapture'];

const settle = () => new Promise((done) => setTimeout(done));

function frame({ name, width, height }: Picture): VideoFrame {
  const made = { name, displayWidth: width, displayHeight: height, close: () => open.delete(made) };
  open.add(made);
  return made as unknown as VideoFrame;
}

beforeEach(() => {
  now = 0;
  open = new Set();
  sent = [];
  encoding = [];
  accepted = () => true;
  changes = true;
  const waiting: ((picture: VideoFrame | null) => void)[] = [];
  give = async (picture) => {
    waiting.shift()?.(picture && frame(picture));
    await settle();
  };
  env = {
    available: true,
    now: () => now,
    every(_milliseconds, work) {
      tick = work;
      return () => {};
    },
    capture: async () => ({
      next: () => new Promise((resolve) => waiting.push(resolve)),
      hasChanged: async () => changes,
      cancel: vi.fn(),
    }),
    isSupported: async (config) => accepted(config),
    createEncoder(init) {
      encoderInit = init;
      return {
        state: 'configured',
        configure: vi.fn(),
        close: vi.fn(),
        get encodeQueueSize() {
          return encoding.length;
        },
        encode: (picture: { name: string }, { keyFrame }: { keyFrame: boolean }) =>
          encoding.push({ name: picture.name, keyFrame }),
      } as unknown as VideoEncoder;
    },
    copy: (picture, _timestamp, scaled) => {
      const { name } = picture as unknown as Picture;
      return frame({ name, ...(scaled ?? size(picture.displayWidth, picture.displayHeight)) });
    },
  };
  api = {
    ready: async () => true,
    getSource: async () => 'display-1',
    send: (_sessionId, header) => void sent.push(header),
    onControl(_sessionId, callback) {
      control = callback;
      return () => {};
    },
  };
});

async function start() {
  const encoder = createOScreenCaptureEncoder({ sessionId: 's1', maxWidth: 1920, maxHeight: 1080, api, env });
  void encoder.start();
  await settle();
  return encoder;
}
const picture = (name: string, sides = size(1920, 1080)): Picture => ({ name, ...sides });
/** The encoder finishes all pictures in its queue. */
const finish = (byteLength = 0) => {
  for (const { keyFrame } of encoding.splice(0))
    encoderInit.output(
      {
        type: keyFrame ? 'key' : 'delta',
        timestamp: now,
        byteLength,
        copyTo: () => {},
      } as unknown as EncodedVideoChunk,
      {},
    );
};

test('while the viewer is behind, pictures are skipped, and the newest one is sent when it has caught up', async () => {
  const encoder = await start();
  for (const name of ['a', 'b', 'c', 'd', 'e', 'f']) {
    await give(picture(name));
    finish();
  }
  expect(sent).toEqual([
    { type: 'config', w: 1920, h: 1080 },
    { type: 'frame', seq: 0, key: true, pts: 0 },
    ...[1, 2, 3].map((seq) => ({ type: 'frame', seq, key: false, pts: 0 })),
  ]);
  control({ sessionId: 's1', type: 'ack', seq: 2 });
  await settle();
  expect(encoding).toEqual([{ name: 'f', keyFrame: false }]);
  encoder.stop();
  expect(open.size).toBe(0);
});

test('a screen without changes is sent as a key frame on request, and every ten seconds', async () => {
  await start();
  await give(picture('a'));
  finish();
  tick();
  now = 9_999_999;
  tick();
  await settle();
  expect(encoding).toEqual([]);
  now = 10_000_000;
  tick();
  await settle();
  expect(encoding).toEqual([{ name: 'a', keyFrame: true }]);
  finish();
  control({ sessionId: 's1', type: 'keyframe' });
  await settle();
  expect(encoding).toEqual([{ name: 'a', keyFrame: true }]);
});

test('a picture without changes is only sent while it improves the quality', async () => {
  await start();
  await give(picture('a'));
  finish(100_000);
  changes = false;
  await give(picture('b'));
  finish(100);
  now = 1_000_000;
  await give(picture('c'));
  changes = true;
  await give(picture('d'));
  expect(encoding).toEqual([{ name: 'd', keyFrame: false }]);
  expect(sent.filter(({ type }) => type === 'frame')).toHaveLength(2);
});

test('the first configuration that the encoder supports is kept until the size changes', async () => {
  const asked: string[] = [];
  accepted = ({ codec, hardwareAcceleration }) => {
    asked.push(`${codec} ${hardwareAcceleration}`);
    return codec.startsWith('avc1.4D');
  };
  await start();
  await give(picture('a', size(1280, 720)));
  await give(picture('b', size(1280, 720)));
  expect(asked).toEqual(['avc1.42E01F prefer-hardware', 'avc1.42E01F no-preference', 'avc1.4D001F prefer-hardware']);
  finish();
  await give(picture('c', size(800, 600)));
  expect(sent.filter(({ type }) => type === 'config').map(({ w }) => w)).toEqual([1280, 800]);
  expect(encoding).toEqual([{ name: 'c', keyFrame: true }]);
});

test('the capture continues after two errors of the encoder, and ends with the third', async () => {
  await start();
  await give(picture('a'));
  for (const _time of [1, 2, 3]) {
    expect(encoding).toEqual([{ name: 'a', keyFrame: true }]);
    encoding = [];
    encoderInit.error(new DOMException('Broken'));
    await settle();
  }
  expect(sent.filter(({ type }) => type === 'error')).toEqual([
    { type: 'error', reason: 'encoder_unavailable', detail: 'Broken' },
  ]);
});

test.each<[string, () => void, string | null, string?]>([
  ['the host stopped it', () => Object.assign(api, { ready: async () => false }), null],
  ['there is no encoder', () => Object.assign(env, { available: false }), 'encoder_unavailable'],
  [
    'nobody shared a screen',
    () => Object.assign(api, { getSource: async () => ({ reason: 'screen_not_shared' }) }),
    'screen_not_shared',
    'no screen was chosen',
  ],
  [
    'there is no screen',
    () => Object.assign(api, { getSource: () => Promise.reject(new Error('x')) }),
    'capture_failed',
  ],
  [
    'the screen is not found',
    () => Object.assign(env, { capture: () => Promise.reject(new Error('Too late')) }),
    'capture_failed',
    'Too late',
  ],
])('the message to the viewer if %s', async (_name, arrange, reason, detail) => {
  arrange();
  await start();
  expect(sent).toEqual(reason ? [{ type: 'error', reason, detail: detail ?? expect.any(String) }] : []);
});

test('a user who declines to share a screen is not reported as a failure', async () => {
  Object.assign(api, { getSource: async () => CHOSEN_BY_USER });
  await start();
  await give(null);
  expect(sent).toMatchObject([{ type: 'error', reason: 'screen_not_shared' }]);
});

test('the capture ends if there are no more pictures, or if no encoder supports their size', async () => {
  await start();
  await give(null);
  expect(sent.at(-1)).toMatchObject({ reason: 'capture_failed', detail: 'the screen capture ended' });
  accepted = () => false;
  await start();
  await give(picture('a', size(101, 101)));
  expect(sent.at(-1)).toMatchObject({ reason: 'encoder_unavailable', detail: 'no H.264 encoder takes 100x100' });
});
