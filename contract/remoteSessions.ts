/** What the windows of remote sessions show: another computer's screen or terminal, or this one's for another. */

/** In a remote-desktop viewer's window, on `rdp-frame`. Pixels are RGBA, row by row from the top. */
export type RdpFrameMessage = { sessionId: string } & (
  | { type: 'resize'; w: number; h: number }
  | { type: 'rect'; x: number; y: number; w: number; h: number; pixels: Uint8Array }
  | {
      type: 'cursor';
      hidden: boolean;
      isDefault: boolean;
      w: unknown;
      h: unknown;
      xhot: unknown;
      yhot: unknown;
      pixels: Uint8Array | null;
    }
  | { type: 'cursor_pos'; x: unknown; y: unknown }
  | { type: 'video_config'; codec: unknown; w: unknown; h: unknown }
  /** One H.264 access unit with start codes. */
  | { type: 'h264'; seq: unknown; key: boolean; pts: unknown; data: Uint8Array }
  | { type: 'notice'; code?: unknown; value?: unknown; input?: unknown; detail?: unknown }
);

/** In a remote terminal's window, on `term-frame`. */
export type TermFrameMessage = { sessionId: string } & (
  | { type: 'ready'; shell: string; cols: unknown; rows: unknown }
  | { type: 'data'; bytes: Uint8Array }
  | { type: 'exit'; code: number | null; reason: string }
  /** `local`: this computer could not start the session. */
  | { type: 'error'; message: string; local?: true }
  | { type: 'closed' }
);

/** What the viewer of this computer's screen says to its capture. */
export type OScreenControlMessage = { sessionId: string } & ({ type: 'ack'; seq: number } | { type: 'keyframe' });

/** A viewer's page tells how far it has come, so that no more is sent than it can take. */
export interface FramesTaken {
  sessionId: string;
  /** So many messages are done with. 0: the page has begun to listen and knows of nothing yet. */
  count: number;
}

/** The source of a capture where the desktop asks its user what to share. */
export const CHOSEN_BY_USER = 'chosen by the user';
