/** Phones store their photos as the camera was held, and note how to turn them. */

/** By the noted orientation. The other ones are mirrored. */
const ANGLES: Partial<Record<number, number>> = { 3: 180, 6: 90, 8: 270 };
const JPEG = 0xffd8;
const NOTES = 0xffe1;
const NOTES_NAME = 'Exif\0\0';
const HEADER_BYTES = 65_536;

/** Returns the angle by which a photo has to be turned. If there is one, it removes what the camera has noted. */
export function takeAngle(photo: Buffer): number {
  const start = photo.subarray(0, HEADER_BYTES).indexOf(NOTES_NAME);
  if (start < 4 || photo.readUInt16BE(0) !== JPEG || photo.readUInt16BE(start - 4) !== NOTES) return 0;
  const notes = photo.subarray(start, start - 2 + photo.readUInt16BE(start - 2));
  const angle = ANGLES[orientationIn(notes.subarray(NOTES_NAME.length))] ?? 0;
  if (angle) notes.fill(0);
  return angle;
}

/** The notes are a list with entries of twelve bytes. One about the thumbnail follows, which may have been turned. */
function orientationIn(notes: Buffer): number {
  const view = new DataView(notes.buffer, notes.byteOffset, notes.length);
  const byteOrder = notes.toString('latin1', 0, 4);
  const isLittleEndian = byteOrder === 'II*\0';
  if (!isLittleEndian && byteOrder !== 'MM\0*') return 0;
  const number = (at: number) => view.getUint16(at, isLittleEndian);
  const long = (at: number) => view.getUint32(at, isLittleEndian);
  try {
    const list = long(4);
    for (let entry = list + 2; entry < list + 2 + 12 * number(list); entry += 12)
      if (number(entry) === 0x0112 && number(entry + 2) === 3 && long(entry + 4) === 1) return number(entry + 8);
  } catch {
    // The notes are damaged.
  }
  return 0;
}
