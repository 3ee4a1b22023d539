import type { RdpPeer } from '../../../contract/endpoints/remoteSessions.ts';

/** A colleague's computer, and how it responds to a request for a session. */
export interface Peer extends RdpPeer {
  answers: 'accepts' | 'declines' | 'nothing';
  /** Allows unattended access. */
  accessCode?: string;
}

export const PEERS: readonly Peer[] = [
  {
    device_id: 'WIN-4471BK',
    display_name: 'Bruno Keller',
    email: 'bruno.keller@acme.example',
    platform: 'windows',
    session_types: ['screen', 'terminal'],
    answers: 'accepts',
  },
  {
    device_id: 'MAC-0932CM',
    display_name: 'Carla Moreno',
    email: 'carla.moreno@acme.example',
    platform: 'macos',
    session_types: ['screen', 'terminal'],
    answers: 'accepts',
  },
  {
    device_id: 'LNX-BUILD2',
    display_name: 'Build server 2',
    platform: 'linux',
    session_types: ['screen', 'terminal'],
    answers: 'nothing',
    accessCode: 'open sesame',
  },
  {
    device_id: 'WIN-1180DV',
    display_name: 'Dmitri Volkov',
    email: 'dmitri.volkov@acme.example',
    platform: 'windows',
    session_types: ['screen'],
    answers: 'declines',
  },
  {
    device_id: 'WIN-7745JP',
    display_name: 'José Pereira',
    email: 'jose.pereira@acme.example',
    platform: 'windows',
    answers: 'nothing',
  },
];
