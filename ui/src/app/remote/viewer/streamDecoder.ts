import type { RdpFrameMessage } from '../../../../../contract/index.ts';

type Picture = Extract<RdpFrameMessage, { type: 'h264' }>;

interface Surroundings {
  draw(picture: VideoFrame): void;
  askForKeyFrame(): void;
  /** This computer cannot show the stream. */
  fail(): void;
  /** So many pictures are done with, shown or not. */
  taken(count: number): void;
}

const MOST_ERRORS = 3;

/** Turns a stream into pictures. After a fault it begins anew with the next whole one, but not for ever. */
export function createStreamDecoder({ draw, askForKeyFrame, fail, taken }: Surroundings) {
  let decoder: VideoDecoder | null = null;
  let codec = '';
  let needKeyFrame = true;
  /** Since the last picture. */
  let errors = 0;
  /** Handed to the decoder, and not yet told as taken. */
  let waiting = 0;

  function settle(): void {
    const done = waiting - (decoder?.decodeQueueSize ?? 0);
    if (done <= 0) return;
    waiting -= done;
    taken(done);
  }

  function close(): void {
    const closing = decoder;
    decoder = null;
    if (closing && closing.state !== 'closed') closing.close();
    settle();
  }

  function open(): void {
    close();
    needKeyFrame = true;
    if (!globalThis.VideoDecoder || !codec) {
      fail();
      return;
    }
    const opened = new VideoDecoder({
      output(picture) {
        errors = 0;
        draw(picture);
        picture.close();
      },
      error: (error) => decoder === opened && onError(error),
    });
    opened.ondequeue = settle;
    decoder = opened;
    try {
      opened.configure({ codec, optimizeForLatency: true });
    } catch {
      giveUp();
    }
  }

  function onError(error: DOMException): void {
    errors += 1;
    if (error.name === 'NotSupportedError' || errors >= MOST_ERRORS) giveUp();
    else {
      open();
      askForKeyFrame();
    }
  }

  function giveUp(): void {
    close();
    fail();
  }

  return {
    configure(wanted: unknown): void {
      codec = String(wanted ?? '');
      errors = 0;
      open();
    },
    take({ key, pts, data }: Picture): void {
      waiting += 1;
      if (decoder?.state === 'configured' && data.length > 0 && (key || !needKeyFrame)) {
        needKeyFrame = false;
        try {
          decoder.decode(new EncodedVideoChunk({ type: key ? 'key' : 'delta', timestamp: Number(pts) || 0, data }));
        } catch {
          needKeyFrame = true;
          askForKeyFrame();
        }
      }
      settle();
    },
    close,
  };
}
