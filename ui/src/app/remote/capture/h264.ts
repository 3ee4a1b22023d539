/** What the capture asks of an H.264 encoder. */
export const CAPTURE_FRAME_RATE = 30;
const MOST_BITS_PER_SECOND = 8_000_000;
const LEAST_BITS_PER_SECOND = 1_500_000;
const BITS_PER_PIXEL = 0.1;

export interface PictureSize {
  width: number;
  height: number;
}

/** The standard's levels with the blocks of 16 by 16 pixels that they allow: in a picture, and in a second. */
const LEVELS = [
  [31, 3600, 108_000],
  [32, 5120, 216_000],
  [40, 8192, 245_760],
  [42, 8704, 522_240],
] as const;
const HIGHEST_LEVEL = 50;

export function h264LevelFor({ width, height }: PictureSize): number {
  const blocks = Math.ceil(width / 16) * Math.ceil(height / 16);
  const fits = LEVELS.find(([, most, perSecond]) => blocks <= most && blocks * CAPTURE_FRAME_RATE <= perSecond);
  return fits?.[0] ?? HIGHEST_LEVEL;
}

/** Constrained baseline, main and high: the simplest that the encoder takes is the quickest to decode. */
export function h264CodecCandidates(size: PictureSize): string[] {
  const level = h264LevelFor(size).toString(16).toUpperCase().padStart(2, '0');
  return ['avc1.42E0', 'avc1.4D00', 'avc1.6400'].map((profile) => profile + level);
}

export function captureBitrate({ width, height }: PictureSize): number {
  const wanted = Math.round(width * height * CAPTURE_FRAME_RATE * BITS_PER_PIXEL);
  return Math.min(MOST_BITS_PER_SECOND, Math.max(LEAST_BITS_PER_SECOND, wanted));
}

/** The whole frame within the limits, with the even sides that the encoder insists on. */
export function captureOutputSize(frame: PictureSize, most: PictureSize): PictureSize {
  const scale = Math.min(1, most.width / frame.width, most.height / frame.height);
  const even = (side: number) => Math.max(2, Math.floor((side * scale + 1e-6) / 2) * 2);
  return { width: even(frame.width), height: even(frame.height) };
}
