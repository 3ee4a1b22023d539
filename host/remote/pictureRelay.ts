import type { RdpFrameMessage } from '../../contract/index.ts';
import { around, intersection } from '../../platform/rects.ts';
import type { Rect } from '../../platform/types.ts';
import type { FramePipeHeader } from './framePipe.ts';
import { copyArea, cutOut, type Picture, pictureBytes } from './picture.ts';
import { createSendWindow } from './sendWindow.ts';

/** Enough for one full-HD picture in transit while the page draws the previous one. */
const MOST_BYTES = 8 * 1024 * 1024;
const MOST_MESSAGES = 256;
const MOST_SPARE = 2;
/** With more pictures in transit, the viewer would lag behind. */
const MOST_STREAMED = 4;

const LONGEST_SIDE = 16_384;
const LARGEST_SCREEN = 64 * 1024 * 1024;
const LARGEST_CURSOR = 1024 * 1024;
/** More than a session normally needs. */
const MOST_FACTS = 16;
/** After so many unusable pictures, the request for a key frame is assumed to be lost. */
const ASK_AGAIN_AFTER = 60;

type WithoutSession<M> = M extends unknown ? Omit<M, 'sessionId'> : never;
export type PictureMessage = WithoutSession<RdpFrameMessage>;

/**
 * Forwards the picture of a session to its page, no faster than the page can process it. Pixels that arrive too soon
 * are collected in a copy of the screen and sent together later. A video stream skips pictures until its next key
 * frame. So a slow page, or one that is still loading, loses pictures but never uses up memory.
 */
export function createPictureRelay(send: (message: PictureMessage) => void, askForKeyFrame: () => void) {
  const sent = createSendWindow();
  let listens = false;
  /** The latest size, cursor, notices and so on, in the order in which a new page has to receive them. */
  let facts: { message: PictureMessage; told: boolean }[] = [];
  let screen: Picture | null = null;
  /** The area in which the page's picture is out of date. */
  let stale: Rect | null = null;
  /** Buffers of pictures that the page has processed. Allocating new ones would cost more than copying the pixels. */
  let spareMemory: ArrayBuffer[] = [];
  /** Pictures were skipped, so the next ones are unusable until a key frame arrives. */
  let streamBroken = false;
  let leftOut = 0;
  let keyFrameAsked = false;

  const hasRoom = () => listens && sent.bytes < MOST_BYTES && sent.count < MOST_MESSAGES;
  const isUpToDate = () => !stale && facts.every(({ told }) => told);

  function tell(message: PictureMessage, bytes = 0, memory?: ArrayBuffer): void {
    sent.add(bytes, memory);
    send(message);
  }

  function learn(message: PictureMessage): void {
    const isReplaced = ({ message: old }: { message: PictureMessage }) =>
      old.type === message.type && (old.type !== 'notice' || message.type !== 'notice' || old.code === message.code);
    facts = [...facts.filter((fact) => !isReplaced(fact)), { message, told: false }].slice(-MOST_FACTS);
    catchUp();
  }

  function catchUp(): void {
    for (const fact of facts) {
      if (fact.told) continue;
      if (!hasRoom()) return;
      fact.told = true;
      tell(fact.message);
    }
    if (stale && screen && hasRoom()) {
      const { x, y, width: w, height: h } = stale;
      const pixels = cutOut(screen, stale, spareMemory.pop());
      stale = null;
      tell({ type: 'rect', x, y, w, h, pixels }, pixels.length, pixels.buffer);
    }
    if (streamBroken && !keyFrameAsked && hasRoom() && sent.count < MOST_STREAMED) {
      keyFrameAsked = true;
      askForKeyFrame();
    }
  }

  function resize(w: unknown, h: unknown): void {
    const [width, height] = [Number(w), Number(h)];
    const isScreen = [width, height].every((side) => Number.isInteger(side) && side > 0 && side <= LONGEST_SIDE);
    if (!isScreen || width * height > LARGEST_SCREEN) return;
    screen = { place: { x: 0, y: 0, width, height }, pixels: new Uint8Array() };
    stale = null;
    learn({ type: 'resize', w: width, h: height });
  }

  function draw(place: Rect, payload: Buffer): void {
    if (!screen || !Object.values(place).every(Number.isSafeInteger) || payload.length < pictureBytes(place)) return;
    const area = intersection(place, screen.place);
    if (area.width === 0 || area.height === 0) return;
    // Allocated on first use, because a screen that is streamed as video never needs it.
    if (screen.pixels.length === 0) screen.pixels = new Uint8Array(pictureBytes(screen.place));
    copyArea({ place, pixels: payload }, screen, area);
    stale = stale ? around(stale, area) : area;
    catchUp();
  }

  function stream({ seq, key, pts }: FramePipeHeader, payload: Buffer): void {
    const isWhole = Boolean(key);
    if (!hasRoom() || !isUpToDate() || sent.count >= MOST_STREAMED || (streamBroken && !isWhole)) {
      streamBroken = true;
      leftOut += 1;
      // A skipped key frame has to be requested again.
      if (isWhole || leftOut % ASK_AGAIN_AFTER === 0) keyFrameAsked = false;
      catchUp();
      return;
    }
    if (isWhole) streamBroken = keyFrameAsked = false;
    tell({ type: 'h264', seq, key: isWhole, pts, data: new Uint8Array(payload) }, payload.length);
  }

  return {
    take(header: FramePipeHeader, payload: Buffer): void {
      const { type, x, y, w, h } = header;
      if (type === 'resize') resize(w, h);
      else if (type === 'rect') draw({ x: Number(x), y: Number(y), width: Number(w), height: Number(h) }, payload);
      else if (type === 'h264') stream(header, payload);
      else {
        const fact = readFact(header, payload);
        if (fact) learn(fact);
      }
    },

    /** The page has processed `count` messages; 0 means that it has just started to listen. */
    taken(count: number): void {
      if (count > 0) spareMemory = [...spareMemory, ...sent.taken(count)].slice(-MOST_SPARE);
      else startOver();
      catchUp();
    },
  };

  function startOver(): void {
    listens = true;
    sent.clear();
    for (const fact of facts) fact.told = false;
    if (screen && screen.pixels.length > 0) stale = screen.place;
    streamBroken = facts.some(({ message }) => message.type === 'video_config');
    keyFrameAsked = false;
  }
}

function readFact(header: FramePipeHeader, payload: Buffer): PictureMessage | null {
  const { codec, hidden, default: isDefault, x, y, w, h, xhot, yhot } = header;
  switch (header.type) {
    case 'video_config':
      return { type: 'video_config', codec, w, h };
    case 'cursor': {
      const pixels = payload.length > 0 && payload.length <= LARGEST_CURSOR ? new Uint8Array(payload) : null;
      return { type: 'cursor', hidden: Boolean(hidden), isDefault: Boolean(isDefault), w, h, xhot, yhot, pixels };
    }
    case 'cursor_pos':
      return { type: 'cursor_pos', x, y };
    case 'notice':
      return { ...header, type: 'notice' };
    default:
      return null;
  }
}
