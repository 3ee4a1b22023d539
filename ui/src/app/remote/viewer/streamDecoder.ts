import type { RdpFrameMessage } from '../../../../../contract/index.ts';

type Picture = Extract<RdpFrameMessage, { type: 'h264' }>;

interface Surroundings {
  draw(picture: VideoFrame): void;
  askForKeyFrame(): void;
  /** This computer cannot show the stream. */
  fail(): void;
  /** Reports a number of pictures as processed, whether they were shown or not. */
  taken(count: number): void;
}

const MAX_ERRORS = 3;

/** Decodes a video stream. After an error, it continues with the next key frame. It gives up after several errors. */
export function createStreamDecoder({ draw, askForKeyFrame, fail, taken }: Surroundings) {
  let decoder: VideoDecoder | null = null;
  let codec = '';
  let needKeyFrame = true;
  /** The number of errors since the last picture. */
  let errors = 0;
  /** The number of pictures that are not yet reported as processed. */
  let waiting = 0;

  function reportTaken(): void {
    const done = waiting - (decoder?.decodeQueueSize ?? 0);
    if (done <= 0) return;
    waiting -= done;
    taken(done);
  }

  function close(): void {
    const closing = decoder;
    decoder = null;
    if (closing && closing.state !== 'closed') closing.close();
    reportTaken();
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
    opened.ondequeue = reportTaken;
    decoder = opened;
    try {
      opened.configure({ codec, optimizeForLatency: true });
    } catch {
      giveUp();
    }
  }

  function onError(error: DOMException): void {
    errors += 1;
    if (error.name === 'NotSupportedError' || errors >= MAX_ERRORS) giveUp();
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
      reportTaken();
    },
    close,
  };
}
