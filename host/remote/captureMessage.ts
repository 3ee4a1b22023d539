import { numberOf, textOf } from '../fields.ts';
import type { FramePipeHeader } from './framePipe.ts';

const LONGEST_DETAIL = 300;

/** Converts a message from the capture page for the backend, with known fields only. Null for unknown messages. */
export function captureMessage(said: FramePipeHeader, bytes: unknown): FramePipeHeader | null {
  switch (said.type) {
    case 'frame': {
      if (!(bytes instanceof Uint8Array)) return null;
      const pts = Math.max(0, Math.round(numberOf(said.pts, 0)));
      return { type: 'frame', seq: toUnsigned(said.seq), key: Boolean(said.key), pts };
    }
    case 'config':
      return { type: 'config', w: Math.round(numberOf(said.w, 0)), h: Math.round(numberOf(said.h, 0)) };
    case 'error': {
      const reason = textOf(said.reason) || 'capture_failed';
      return { type: 'error', reason, detail: textOf(said.detail).slice(0, LONGEST_DETAIL) };
    }
    default:
      return null;
  }
}

export const toUnsigned = (value: unknown): number => numberOf(value, 0) >>> 0;
