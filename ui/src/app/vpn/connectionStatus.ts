/** The backend's words for a tunnel's state, and how the client reads them. */
import type { ConnectionTone } from '../../../../contract/index.ts';

export const normalizeStatusLabel = (value: unknown, fallback = 'DISCONNECTED'): string =>
  String(value ?? '')
    .trim()
    .toUpperCase() || fallback;

export function statusToneOf(label: string): ConnectionTone {
  if (label === 'CONNECTED') return 'connected';
  return label === 'CONNECTING' ? 'connecting' : 'disconnected';
}

export const isFailureLabel = (label: string): boolean => label.startsWith('ERROR') || label === 'INVALID';

export const displayStatusLabel = (label: string): string =>
  label === 'DISCONNECTING' || isFailureLabel(label) ? 'DISCONNECTED' : label;
