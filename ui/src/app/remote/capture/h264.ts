/** The settings for the H.264 encoder. */
export const CAPTURE_FRAME_RATE = 30;
const MAX_BITS_PER_SECOND = 8_000_000;
const MIN_BITS_PER_SECOND = 1_500_000;
const BITS_PER_PIXEL = 0.1;

export interface PictureSize {
  width: number;
  height: number;
}

/** The levels of the standard, with their maximum number of blocks (16 by 16 pixels) per picture and per second. */
const LEVELS = [
  [31, 3600, 108_000],
  [32, 5120, 216_000],
  [40, 8192, 245_760],
  [42, 8704, 522_240],
] as const;
const HIGHEST_LEVEL = 50;

function h264LevelFor({ width, height }: PictureSize): number {
  const blocks = Math.ceil(width / 16) * Math.ceil(height / 16);
  const fits = LEVELS.find(
    ([, perPicture, perSecond]) => blocks <= perPicture && blocks * CAPTURE_FRAME_RATE <= perSecond,
  );
  return fits?.[0] ?? HIGHEST_LEVEL;
}

/** The profiles constrained baseline, main and high. The simplest one comes first, because it is decoded fastest. */
export function h264CodecCandidates(size: PictureSize): string[] {
  const level = h264LevelFor(size).toString(16).toUpperCase().padStart(2, '0');
  return ['avc1.42E0', 'avc1.4D00', 'avc1.6400'].map((profile) => profile + level);
}

export function captureBitrate({ width, height }: PictureSize): number {
  const wanted = Math.round(width * height * CAPTURE_FRAME_RATE * BITS_PER_PIXEL);
  return Math.min(MAX_BITS_PER_SECOND, Math.max(MIN_BITS_PER_SECOND, wanted));
}

/** The configurations to try, in this order. */
export function captureConfigs(size: PictureSize): VideoEncoderConfig[] {
  return h264CodecCandidates(size).flatMap((codec) =>
    (['prefer-hardware', 'no-preference'] as const).map((hardwareAcceleration) => ({
      codec,
      ...size,
      bitrate: captureBitrate(size),
      framerate: CAPTURE_FRAME_RATE,
      latencyMode: 'realtime',
      hardwareAcceleration,
      avc: { format: 'annexb' },
    })),
  );
}

/** Scales a frame down to the limits. The sides are even, because the encoder requires it. */
export function captureOutputSize(frame: PictureSize, maxSize: PictureSize): PictureSize {
  const scale = Math.min(1, maxSize.width / frame.width, maxSize.height / frame.height);
  const even = (side: number) => Math.max(2, Math.floor((side * scale + 1e-6) / 2) * 2);
  return { width: even(frame.width), height: even(frame.height) };
}
