/** Captures and encodes the screen with the functions of the browser. */
import { within } from '../../clock.ts';
import type { CaptureEnvironment, ScreenPictures } from './captureEncoder.ts';
import { CAPTURE_FRAME_RATE, type PictureSize } from './h264.ts';

/** A browser that does not find the screen waits forever, but a user who has to choose a screen needs some time. */
const START_MS = 60_000;

/** TypeScript does not have this type yet. */
declare class MediaStreamTrackProcessor {
  constructor(init: { track: MediaStreamTrack });
  readonly readable: ReadableStream<VideoFrame>;
}

export function createBrowserCapture(): CaptureEnvironment {
  let canvas: OffscreenCanvas | null = null;

  function scaled(picture: VideoFrame, { width, height }: PictureSize): OffscreenCanvas {
    if (canvas?.width !== width || canvas.height !== height) canvas = new OffscreenCanvas(width, height);
    canvas.getContext('2d', { alpha: false })?.drawImage(picture, 0, 0, width, height);
    return canvas;
  }

  return {
    available: ['VideoEncoder', 'VideoFrame', 'MediaStreamTrackProcessor'].every((name) => name in globalThis),
    now: () => Math.round(performance.now() * 1000),
    every(milliseconds, work) {
      const timer = setInterval(work, milliseconds);
      return () => clearInterval(timer);
    },
    capture: captureScreen,
    createEncoder: (init) => new VideoEncoder(init),
    isSupported: async (config) => (await VideoEncoder.isConfigSupported(config)).supported ?? false,
    copy: (picture, timestamp, size) => new VideoFrame(size ? scaled(picture, size) : picture, { timestamp }),
  };
}

async function captureScreen({ width, height }: PictureSize): Promise<ScreenPictures> {
  const frameRate = { max: CAPTURE_FRAME_RATE };
  const asked = navigator.mediaDevices.getDisplayMedia({
    video: { width: { max: width }, height: { max: height }, frameRate },
    audio: false,
  });
  const stream = await within(START_MS, asked, null);
  if (!stream) {
    // If the user chooses a screen later, the capture must not continue.
    asked.then(stopTracks, () => {});
    throw new Error('the screen was not found in time');
  }
  const [track] = stream.getVideoTracks();
  if (!track) throw new Error('the capture has no video track');
  const reader = new MediaStreamTrackProcessor({ track }).readable.getReader();
  return {
    next: async () => (await reader.read()).value ?? null,
    hasChanged: createComparison(),
    cancel() {
      void reader.cancel().catch(() => {});
      stopTracks(stream);
    },
  };
}

/** Compares each picture with the previous one. The browser delivers all of them, also while the screen stands still. */
function createComparison(): ScreenPictures['hasChanged'] {
  let [before, now] = [new Uint32Array(), new Uint32Array()];
  return async (picture) => {
    [before, now] = [now, before];
    const words = Math.ceil(picture.allocationSize() / 4);
    if (now.length !== words) now = new Uint32Array(words);
    await picture.copyTo(now);
    // A loop is several times as fast as `every`.
    for (let at = 0; at < words; at += 1) if (now[at] !== before[at]) return true;
    return false;
  };
}

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
