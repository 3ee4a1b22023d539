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

/** For `useStore`. */
export const isConnected = ({ statusTone }: { statusTone: ConnectionTone }): boolean => statusTone === 'connected';

/** The tunnel is up, or on its way up or down. */
export const hasTunnel = ({ rawStatusLabel }: { rawStatusLabel: string }): boolean =>
  ['CONNECTED', 'CONNECTING', 'DISCONNECTING'].includes(rawStatusLabel);

export const isFailureLabel = (label: string): boolean => label.startsWith('ERROR') || label === 'INVALID';

export const displayStatusLabel = (label: string): string =>
  label === 'DISCONNECTING' || isFailureLabel(label) ? 'DISCONNECTED' : label;
