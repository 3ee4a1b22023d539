export type SessionType = 'screen' | 'terminal';

/** A computer that can be asked for a session. */
export interface RdpPeer {
  device_id: string;
  display_name?: string;
  email?: string;
  platform?: string;
  /** Absent on computers with an older client. */
  session_types?: string[];
}

/** Input for the other computer. Flags and scan codes are those of the remote-desktop protocol. */
export type RdpInputEvent =
  /** Asks for a complete picture. */
  | { kind: 'keyframe' }
  | { kind: 'mouse'; flags: number; x: number; y: number }
  | { kind: 'key'; flags: number; scancode: number; code: string };

interface SettingsAnswer {
  quality: string;
  unattended_enabled: boolean;
  unattended_code_set: boolean;
}

/** The answers to connect and respond only confirm that the message was sent; the outcome is pushed. */
export interface RemoteSessionCalls {
  'GET /rdp/peers': () => {
    peers: RdpPeer[];
    /** The broker's error code. */
    error: string;
    policy_blocked: boolean;
    terminal_policy_blocked: boolean;
    connecting: boolean;
    status_note: string;
    note: string;
    /** Whether this computer has everything that remote desktop needs. */
    components: { ok: boolean; missing: string[]; error: string };
    broker_url: string;
    connected: boolean;
    device_id: string;
    company_name: string;
    detail: string;
    connection_age_sec: number;
  };
  'GET /rdp/settings': () => SettingsAnswer;
  'POST /rdp/settings': (sent: {
    json: {
      quality?: string;
      unattended_enabled?: boolean;
      unattended_code?: string;
      unattended_clear?: true;
    };
  }) => SettingsAnswer;
  'GET /rdp/session': () => { active: boolean; session_id: string; session_type: string; role: string };
  'POST /rdp/connect': (sent: {
    json: { target_device_id: string; session_type: SessionType; shell?: string; access_code?: string };
  }) => void;
  'POST /rdp/respond': (sent: { json: { session_id: string; accept: boolean; session_type?: string } }) => void;
  'POST /rdp/disconnect': (sent: { json: { session_id: string } }) => void;
  /** Withdraws this computer's own request. */
  'POST /rdp/cancel': (sent: { json: Record<string, never> }) => void;
  'POST /rdp/input': (sent: { json: { session_id: string } & RdpInputEvent }) => void;
  /** `data` is base64-encoded, at most 16,384 bytes. */
  'POST /term/input': (sent: { json: { session_id: string; data: string } }) => { status: string; reason?: string };
  'POST /term/resize': (sent: { json: { session_id: string; cols: number; rows: number } }) => void;
}
