/** Encodes this computer's screen as H.264, as fast as the viewer can process it. */
import { CHOSEN_BY_USER, type DesktopBridge } from '../../../../../contract/index.ts';
import { errorText } from '../../requests.ts';
import { captureConfigs, captureOutputSize, type PictureSize } from './h264.ts';

const CAPTURE_MAX_IN_FLIGHT = 4;
const CAPTURE_KEYFRAME_INTERVAL_US = 10_000_000;
const CAPTURE_MAX_DIMENSION = 1920;
const CAPTURE_MAX_ENCODER_ERRORS = 3;
const TICK_MS = 1000;
/** The encoder first sends a large change in low quality, and improves it with the next pictures, if it gets any. */
const SHARPENING_US = 1_000_000;
const LARGE_CHANGE_BYTES = 2000;

/** The functions of the browser, which are replaced in tests. */
export interface CaptureEnvironment {
  /** Whether the browser can encode video and read the pictures of the screen. */
  readonly available: boolean;
  /** In microseconds. Never goes backwards. */
  now(): number;
  every(milliseconds: number, work: () => void): () => void;
  capture(maxSize: PictureSize): Promise<ScreenPictures>;
  createEncoder(init: VideoEncoderInit): VideoEncoder;
  isSupported(config: VideoEncoderConfig): Promise<boolean>;
  /** Copies a picture with a new timestamp, and scales it if a size is given. */
  copy(picture: VideoFrame, timestamp: number, size?: PictureSize): VideoFrame;
}

export interface ScreenPictures {
  /** Null if the capture has ended. */
  next(): Promise<VideoFrame | null>;
  /** Whether it differs from the one before. Has to be called for each picture. */
  hasChanged(picture: VideoFrame): Promise<boolean>;
  cancel(): void;
}

interface CaptureOptions {
  sessionId: string;
  maxWidth: number;
  maxHeight: number;
  api: DesktopBridge['oscreenCapture'];
  env: CaptureEnvironment;
  log?: (line: string) => void;
}

export function createOScreenCaptureEncoder({
  sessionId,
  maxWidth,
  maxHeight,
  api,
  env,
  log = () => {},
}: CaptureOptions) {
  const maxSize = { width: withinLimit(maxWidth), height: withinLimit(maxHeight) };
  let stopped = false;
  let pictures: ScreenPictures | null = null;
  let encoder: VideoEncoder | null = null;
  let configured: PictureSize | null = null;
  let configuring = false;
  /** The newest picture. It replaces an older one that was not encoded yet. */
  let pending: VideoFrame | null = null;
  /** The last encoded picture. It is encoded again if a key frame is needed while the screen does not change. */
  let last: VideoFrame | null = null;
  let keyFrameWanted = true;
  let lastKeyAt = Number.NEGATIVE_INFINITY;
  let lastLargeAt = Number.NEGATIVE_INFINITY;
  let nextSequence = 0;
  const inFlight = new Set<number>();
  let encoderErrors = 0;
  let stopTick = () => {};
  let stopControl = () => {};

  // ---- Start and end ----

  async function start(): Promise<void> {
    stopControl = api.onControl(sessionId, (message) => {
      if (stopped) return;
      if (message.type === 'ack') inFlight.delete(message.seq >>> 0);
      else wantKeyFrame();
      void pump();
    });
    if (!(await api.ready(sessionId)) || stopped) return;
    if (!env.available) return fail('encoder_unavailable', 'video encoding is not available in this window');
    const source = await chooseSource();
    if (!source) return;
    try {
      const opened = await env.capture(maxSize);
      if (stopped) return opened.cancel();
      pictures = opened;
    } catch (error) {
      return fail('capture_failed', errorText(error));
    }
    stopTick = env.every(TICK_MS, tick);
    await read(pictures, source);
  }

  async function chooseSource(): Promise<string | null> {
    const source = await api.getSource(sessionId).catch((error) => {
      log(`no capture source: ${errorText(error)}`);
      return null;
    });
    if (typeof source === 'string') return stopped ? null : source;
    if (source) fail(source.reason || 'capture_failed', 'no screen was chosen');
    else fail('capture_failed', 'there is no screen to capture');
    return null;
  }

  function fail(reason: string, detail: string): void {
    if (stopped) return;
    log(`${reason}: ${detail}`);
    api.send(sessionId, { type: 'error', reason, detail }, null);
    stop();
  }

  function stop(): void {
    if (stopped) return;
    stopped = true;
    stopTick();
    stopControl();
    pictures?.cancel();
    if (encoder && encoder.state !== 'closed') encoder.close();
    pending?.close();
    last?.close();
  }

  // ---- Pictures in ----

  async function read(from: ScreenPictures, source: string): Promise<void> {
    // If the user had to choose a screen and there is no picture, the user has declined.
    let reason = source === CHOSEN_BY_USER ? 'screen_not_shared' : 'capture_failed';
    while (!stopped) {
      let picture: VideoFrame | null;
      let isNeeded: boolean;
      try {
        picture = await from.next();
        const hasChanged = picture === null || (await from.hasChanged(picture).catch(() => true));
        isNeeded = hasChanged || env.now() - lastLargeAt < SHARPENING_US;
      } catch (error) {
        return fail('capture_failed', errorText(error));
      }
      if (stopped) return picture?.close();
      if (!picture) return fail(reason, 'the screen capture ended');
      reason = 'capture_failed';
      if (isNeeded) takePicture(picture);
      else picture.close();
    }
  }

  function takePicture(picture: VideoFrame): void {
    pending?.close();
    pending = picture;
    void pump();
  }

  function repeatLast(): void {
    if (!pending && last) takePicture(env.copy(last, env.now()));
  }

  function wantKeyFrame(): void {
    keyFrameWanted = true;
    repeatLast();
  }

  const isKeyFrameDue = () => keyFrameWanted || env.now() - lastKeyAt >= CAPTURE_KEYFRAME_INTERVAL_US;

  function tick(): void {
    if (!stopped && isKeyFrameDue()) repeatLast();
  }

  // ---- Pictures out ----

  /** Encodes the newest picture, unless too many earlier ones are still on their way to the viewer. */
  async function pump(): Promise<void> {
    if (stopped || configuring || !pending) return;
    if (inFlight.size + (encoder?.encodeQueueSize ?? 0) >= CAPTURE_MAX_IN_FLIGHT) return;
    const picture = pending;
    pending = null;
    const size = captureOutputSize({ width: picture.displayWidth, height: picture.displayHeight }, maxSize);
    if (!encoder || configured?.width !== size.width || configured.height !== size.height) {
      configuring = true;
      const found = await configure(size);
      configuring = false;
      if (!found || stopped) {
        picture.close();
        return fail('encoder_unavailable', `no H.264 encoder takes ${size.width}x${size.height}`);
      }
    }
    try {
      encode(picture, size);
    } catch (error) {
      log(`encode failed: ${errorText(error)}`);
      // The screen may not change again, so the next tick repeats the picture.
      keyFrameWanted = true;
    }
    picture.close();
    if (pending) void pump();
  }

  function encode(picture: VideoFrame, size: PictureSize): void {
    const now = env.now();
    const keyFrame = isKeyFrameDue();
    const isScaled = picture.displayWidth !== size.width || picture.displayHeight !== size.height;
    const stamped = env.copy(picture, now, isScaled ? size : undefined);
    last?.close();
    last = stamped;
    encoder?.encode(stamped, { keyFrame });
    if (keyFrame) {
      keyFrameWanted = false;
      lastKeyAt = now;
    }
  }

  async function configure(size: PictureSize): Promise<boolean> {
    for (const config of captureConfigs(size)) {
      const { codec, hardwareAcceleration } = config;
      const isSupported = await env.isSupported(config).catch(() => false);
      if (stopped) return false;
      if (!isSupported) continue;
      try {
        if (!encoder || encoder.state === 'closed') encoder = createEncoder();
        encoder.configure(config);
      } catch (error) {
        log(`${codec} with ${hardwareAcceleration} refused: ${errorText(error)}`);
        continue;
      }
      configured = size;
      keyFrameWanted = true;
      api.send(sessionId, { type: 'config', w: size.width, h: size.height }, null);
      log(`encoding ${size.width}x${size.height} as ${codec}, ${hardwareAcceleration}`);
      return true;
    }
    return false;
  }

  function createEncoder(): VideoEncoder {
    const created: VideoEncoder = env.createEncoder({
      output(chunk) {
        if (stopped) return;
        const bytes = new Uint8Array(chunk.byteLength);
        chunk.copyTo(bytes);
        const seq = nextSequence;
        nextSequence = (nextSequence + 1) >>> 0;
        inFlight.add(seq);
        if (bytes.length > LARGE_CHANGE_BYTES) lastLargeAt = env.now();
        api.send(sessionId, { type: 'frame', seq, key: chunk.type === 'key', pts: chunk.timestamp }, bytes);
      },
      error(error) {
        if (stopped || encoder !== created) return;
        encoderErrors += 1;
        log(`encoder error: ${error.message}`);
        encoder = null;
        configured = null;
        if (encoderErrors >= CAPTURE_MAX_ENCODER_ERRORS) fail('encoder_unavailable', error.message);
        else wantKeyFrame();
      },
    });
    return created;
  }

  return { start, stop, tick };
}

const withinLimit = (side: number): number => Math.min(side || CAPTURE_MAX_DIMENSION, CAPTURE_MAX_DIMENSION);
