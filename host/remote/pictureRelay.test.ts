import { beforeEach, expect, test, vi } from 'vitest';
import { createPictureRelay, type PictureMessage } from './pictureRelay.ts';

const askForKeyFrame = vi.fn();
let sent: PictureMessage[];
let relay: ReturnType<typeof createPictureRelay>;
beforeEach(() => {
  askForKeyFrame.mockClear();
  sent = [];
  relay = createPictureRelay((message) => sent.push(message), askForKeyFrame);
});

const nothing = Buffer.alloc(0);
const resize = (w: unknown, h: unknown) => relay.take({ type: 'resize', w, h }, nothing);
/** A rectangle of one colour. */
const draw = (colour: number, x: number, y: number, w: number, h: number) =>
  relay.take({ type: 'rect', x, y, w, h }, Buffer.alloc(Math.max(0, w * h * 4), colour));
const stream = (seq: number, key = false) => relay.take({ type: 'h264', seq, key, pts: seq }, Buffer.from([seq]));
const told = () =>
  sent.splice(0).map((message) => {
    if (message.type === 'h264') return message.seq;
    if (message.type !== 'rect') return message.type;
    const { x, y, w, h, pixels } = message;
    // The first byte of each pixel is its colour.
    return [x, y, w, h, Array.from(pixels).filter((_, at) => at % 4 === 0)];
  });

test('a page that is late or was reloaded gets the size, the notices and the complete picture', () => {
  resize(2, 2);
  draw(1, 0, 0, 2, 2);
  draw(2, 1, 1, 1, 1);
  relay.take({ type: 'notice', code: 'verification', value: 1 }, nothing);
  relay.take({ type: 'notice', code: 'verification', value: 2 }, nothing);
  relay.take({ type: 'keep_alive' }, nothing);
  expect(told()).toEqual([]);
  for (const _load of ['first', 'second']) {
    relay.taken(0);
    expect(told()).toEqual(['resize', 'notice', [0, 0, 2, 2, [1, 1, 1, 2]]]);
  }
  relay.taken(3);
  draw(3, 0, 1, 1, 1);
  expect(told()).toEqual([[0, 1, 1, 1, [3]]]);
});

test('pixels that arrive too fast are combined into one update', () => {
  resize(2000, 1100);
  relay.taken(0);
  draw(1, 0, 0, 2000, 1100);
  expect(sent.splice(0)).toHaveLength(2);
  draw(2, 10, 10, 1, 1);
  draw(3, 12, 10, 1, 1);
  draw(4, 10, 10, 1, 1);
  expect(told()).toEqual([]);
  relay.taken(1);
  relay.taken(1);
  expect(told()).toEqual([[10, 10, 3, 1, [4, 1, 3]]]);
});

test.each([
  ['beyond the screen, of which the rest is seen', [-1, 1, 2, 5], [[0, 1, 1, 1, [7]]]],
  ['outside of it', [9, 9, 1, 1], []],
  ['without a size', [0, 0, 0, 0], []],
  ['with sides below nothing', [1, 1, -1, -1], []],
  ['with no number for a place', [Number.NaN, 0, 1, 1], []],
])('a rectangle %s does no harm', (_name, place, drawn) => {
  resize(2, 2);
  relay.taken(0);
  told();
  const [x = 0, y = 0, w = 0, h = 0] = place;
  relay.take({ type: 'rect', x, y, w, h }, Buffer.alloc(40, 7));
  relay.take({ type: 'rect', x: 0, y: 0, w: 2, h: 2 }, Buffer.alloc(15));
  expect(told()).toEqual(drawn);
});

test.each([
  [0, 600],
  [-5, 5],
  [1.5, 2],
  ['many', 2],
  [16_384, 16_384],
  [100_000, 1],
])('a screen of %s by %s is ignored', (w, h) => {
  relay.taken(0);
  resize(w, h);
  expect(told()).toEqual([]);
});

test('if the page cannot keep up with a video stream, pictures are skipped and a key frame is requested', () => {
  resize(2, 2);
  relay.take({ type: 'video_config', codec: 'avc1' }, nothing);
  stream(1, true);
  expect(askForKeyFrame).not.toHaveBeenCalled();
  relay.taken(0);
  expect(askForKeyFrame).toHaveBeenCalledTimes(1);
  relay.taken(2);
  for (const seq of [2, 3]) stream(seq);
  stream(4, true);
  for (const seq of [5, 6, 7, 8, 9]) stream(seq);
  expect(told()).toEqual(['resize', 'video_config', 4, 5, 6, 7]);
  expect(askForKeyFrame).toHaveBeenCalledTimes(1);
  relay.taken(1);
  expect(askForKeyFrame).toHaveBeenCalledTimes(2);
  stream(10);
  stream(11, true);
  expect(told()).toEqual([11]);
});

test('a lost request for a key frame is repeated', () => {
  relay.take({ type: 'video_config', codec: 'avc1' }, nothing);
  relay.taken(0);
  relay.taken(1);
  for (let seq = 1; seq <= 120; seq += 1) stream(seq);
  expect(askForKeyFrame).toHaveBeenCalledTimes(3);
});
