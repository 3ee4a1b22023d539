import type { RdpFrameMessage } from '../../contract/index.ts';
import { intersection } from '../../platform/matchingDisplay.ts';
import type { Rect } from '../../platform/types.ts';
import type { FramePipeHeader } from './framePipe.ts';
import { around, copyArea, cutOut, type Picture, pictureBytes } from './picture.ts';
import { createSendWindow } from './sendWindow.ts';

/** Room for one full-HD picture on its way while the page draws the one before. */
const MOST_BYTES = 8 * 1024 * 1024;
const MOST_MESSAGES = 256;
const MOST_SPARE = 2;
/** A stream that runs further ahead than this shows what was, not what is. */
const MOST_STREAMED = 4;

const LONGEST_SIDE = 16_384;
const LARGEST_SCREEN = 64 * 1024 * 1024;
const LARGEST_CURSOR = 1024 * 1024;
/** More than a session has to say of itself. */
const MOST_FACTS = 16;
/** After so many useless pictures the wish for a whole one seems to have been lost. */
const ASK_AGAIN_AFTER = 60;

type WithoutSession<M> = M extends unknown ? Omit<M, 'sessionId'> : never;
export type PictureMessage = WithoutSession<RdpFrameMessage>;

/**
 * Brings one session's picture to the page that shows it, and no faster than the page takes it. Pixels that come too
 * soon go into a copy of the screen here, and from there to the page in one piece; a stream leaves out pictures up to
 * its next whole one. So a page that is slow, or has yet to load, costs pictures and never memory.
 */
export function createPictureRelay(send: (message: PictureMessage) => void, askForKeyFrame: () => void) {
  const sent = createSendWindow();
  let listens = false;
  /** Sizes, cursors and notices, of each kind the last one: what a page has to know when it comes, in this order. */
  let facts: { message: PictureMessage; told: boolean }[] = [];
  let screen: Picture | null = null;
  /** Where the page does not show the screen as it is. */
  let stale: Rect | null = null;
  /** Of pictures that the page is done with: fresh memory costs more than the copying. */
  let spareMemory: ArrayBuffer[] = [];
  /** Pictures were left out: the next ones are of no use without a whole one. */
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
    // A screen that comes as a stream has no pixels here.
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
      // A whole picture that came too soon is as good as none.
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

    /** The page is done with so many messages; 0 says that it has just begun to listen. */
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
