import type { LocalFilePart, UploadFilePart } from '../backend.ts';

/** A colleague's device in the company network. */
export interface ActiveUser {
  commonname: string;
  cn?: string;
  group: string;
  ip: string;
  username?: string;
  user?: string;
  name?: string;
}

export interface FileCalls {
  /** By the names under which they are shown. */
  'GET /get_vpn_active_users': () => Record<string, ActiveUser>;
  'GET /get_drive_details': () => { allocated_bytes: number; used_bytes: number; available_bytes: number };
  /** Where the company drive's own page is. */
  'GET /get_dns_translations': () => { url: string };
  /** Puts a file on the company drive. Lists are JSON text: of users as { NAME: { ip } }, of groups by their names. */
  'POST /upload_file': (sent: {
    form: {
      sender_username: string;
      sender_ip: string;
      receiver_users: string;
      receiver_group: string;
      file_size: string;
    };
    files: (UploadFilePart | LocalFilePart)[];
  }) => { message: string };
  /** Offers a file to one colleague. What becomes of it is pushed. */
  'POST /upload_file_via_qkd': (sent: {
    form: { sender: string; receiver: string; file_size: string; file_path: string; destination_ip: string };
  }) => { message: string; status: string };
  /** Takes back an offer that waits for its answer. */
  'GET /abort_sender': () => void;
  /** Stops a file on its way out. */
  'GET /stop_sender': () => void;
  /** Stops a file on its way in. */
  'GET /restart_listener': () => void;
}
