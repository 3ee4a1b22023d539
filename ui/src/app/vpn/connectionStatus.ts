/** The backend's words for a tunnel's state, and how the client reads them. */
import type { ConnectionTone } from '../../../../contract/index.ts';
import { plainText } from '../plainText.ts';

const KNOWN = ['CONNECTED', 'CONNECTING', 'DISCONNECTING', 'DISCONNECTED', 'INVALID', 'ERROR'] as const;
/** A word that this version does not know is kept, to be shown as it came. */
export type TunnelStatus = (typeof KNOWN)[number] | `OTHER: ${string}`;

/** No word means no tunnel. Whatever begins with "error" is one; its reason comes beside it. */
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

/** For `useStore`. */
export const isConnected = ({ statusTone }: { statusTone: ConnectionTone }): boolean => statusTone === 'connected';

/** The tunnel is up, or on its way up or down. */
export const hasTunnel = ({ rawStatusLabel: status }: { rawStatusLabel: TunnelStatus }): boolean =>
  status === 'CONNECTED' || status === 'CONNECTING' || status === 'DISCONNECTING';

export const isFailureLabel = (label: TunnelStatus): boolean => label === 'ERROR' || label === 'INVALID';

export const displayStatusLabel = (label: TunnelStatus): string =>
  label === 'DISCONNECTING' || isFailureLabel(label) ? 'DISCONNECTED' : label.replace(/^OTHER: /, '');
