/** Account data that the host reads from disk for the pages. */

export interface AppFeatureOverrides {
  /** The setting of this computer; null if the build's default applies. */
  requireAccount: boolean | null;
  /** The backend's store holds an active account. */
  accountOnDisk: boolean;
}

export interface AccountIconRequest {
  companyName: string;
  email: string;
}
export interface AccountQrRequest extends AccountIconRequest {
  deviceId: string;
}

export interface Refused {
  ok: false;
  error: string;
}
export type AccountQrReply = { ok: true; b64: string } | Refused;
export type AccountIconReply = { ok: true; b64: string; mime: string } | Refused;
export type DeletedReply = { ok: true } | Refused;
