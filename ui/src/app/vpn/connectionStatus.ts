/** The backend's names for the status of the tunnel, and what they mean. */
import type { ConnectionTone } from '../../../../contract/index.ts';
import { plainText } from '../plainText.ts';

const KNOWN = ['CONNECTED', 'CONNECTING', 'DISCONNECTING', 'DISCONNECTED', 'INVALID', 'ERROR'] as const;
/** Names that this version does not know are shown as they are. */
export type TunnelStatus = (typeof KNOWN)[number] | `OTHER: ${string}`;

/** An empty name means that there is no tunnel. An error may be followed by details, which are dropped here. */
export function normalizeStatusLabel(value: unknown): TunnelStatus {
  const word = plainText(value).toUpperCase();
  if (!word) return 'DISCONNECTED';
  if (word.startsWith('ERROR')) return 'ERROR';
  return KNOWN.find((known) => known === word) ?? `OTHER: ${word}`;
}

export function statusToneOf(label: TunnelStatus): ConnectionTone {
  if (label === 'CONNECTED') return 'connected';
  return label === 'CONNECTING' ? 'connecting' : 'disconnected';
}

/** A selector for `useStore`. */
export const isConnected = ({ statusTone }: { statusTone: ConnectionTone }): boolean => statusTone === 'connected';

/** The tunnel is open, opening or closing. */
export const hasTunnel = ({ rawStatusLabel: status }: { rawStatusLabel: TunnelStatus }): boolean =>
  status === 'CONNECTED' || status === 'CONNECTING' || status === 'DISCONNECTING';

export const isFailureLabel = (label: TunnelStatus): boolean => label === 'ERROR' || label === 'INVALID';

export const displayStatusLabel = (label: TunnelStatus): string =>
  label === 'DISCONNECTING' || isFailureLabel(label) ? 'DISCONNECTED' : label.replace(/^OTHER: /, '');
