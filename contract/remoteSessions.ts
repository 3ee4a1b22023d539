/** Messages of remote sessions: another computer's screen or terminal, and this computer's own screen. */

/** Sent to a remote-desktop window on `rdp-frame`. Pixels are RGBA, row by row from the top. */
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

/** Sent to a remote terminal's window on `term-frame`. */
export type TermFrameMessage = { sessionId: string } & (
  | { type: 'ready'; shell: string; cols: unknown; rows: unknown }
  | { type: 'data'; bytes: Uint8Array }
  | { type: 'exit'; code: number | null; reason: string }
  /** `local`: this computer could not start the session. */
  | { type: 'error'; message: string; local?: true }
  | { type: 'closed' }
);

/** What the viewer of this computer's screen sends to the page that captures it. */
export type OScreenControlMessage = { sessionId: string } & ({ type: 'ack'; seq: number } | { type: 'keyframe' });

/** Flow control: a viewer's page reports how many messages it has processed. */
export interface FramesTaken {
  sessionId: string;
  /** The number of messages processed since the last report; 0 means that the page has just started to listen. */
  count: number;
}

/** The source of a capture on desktops that ask the user what to share. */
export const CHOSEN_BY_USER = 'chosen by the user';
