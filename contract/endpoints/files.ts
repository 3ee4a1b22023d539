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
  /** Keyed by display name. */
  'GET /get_vpn_active_users': () => Record<string, ActiveUser>;
  'GET /get_drive_details': () => { allocated_bytes: number; used_bytes: number; available_bytes: number };
  /** The address of the company drive's web page. */
  'GET /get_dns_translations': () => { url: string };
  /** Uploads a file to the company drive. Recipients are JSON: users as { NAME: { ip } }, groups as a list of names. */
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
  /** Offers a file to one colleague. Its progress and outcome are pushed. */
  'POST /upload_file_via_qkd': (sent: {
    form: { sender: string; receiver: string; file_size: string; file_path: string; destination_ip: string };
  }) => { message: string; status: string };
  /** Withdraws an offer that has not been answered yet. */
  'GET /abort_sender': () => void;
  /** Cancels the file that is being sent. */
  'GET /stop_sender': () => void;
  /** Cancels the file that is being received. */
  'GET /restart_listener': () => void;
}
