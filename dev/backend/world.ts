import type { BackendRecord, EndpointResponse, UploadFilePart } from '../../contract/index.ts';
import type { Clock } from '../../ui/src/app/clock.ts';
import type { TunnelCourse, TunnelRecord } from './tunnelCourses.ts';

/** Everything that the simulation knows. The route handlers read it and change it in place. */
export interface World {
  readonly clock: Clock;
  readonly disk: Disk;
  /** Writes a message to one of the host's push sockets. */
  readonly push: (socket: PushSocket, message: BackendRecord) => void;
  readonly store: Store;
  readonly tunnel: Tunnel;
  /** How the next connects will go, one after the other; after the last one they succeed. */
  readonly nextConnects: TunnelCourse[];
  /** Certificates that were asked for and are still being issued. */
  readonly registrations: { certificate: Certificate; issuedAt: number }[];
  /** Ends the download that is under way. */
  cancelUpdate: (() => void) | null;
  /** The directory sign-in that is under way. */
  signIn: { state: string } | null;
  /** Where the directory's sign-in page is; the state is added to it. */
  readonly signInPage: string;
}

/** The one tunnel that can be up. */
export interface Tunnel {
  /** The file name of its profile; empty before the first connect. */
  profile: string;
  record: TunnelRecord;
  session: { since: number; uploaded: number; downloaded: number } | null;
  /** Log lines by profile. */
  logs: Record<string, string[]>;
  /** Call off what is still to come. */
  timers: (() => void)[];
}

export type PushSocket = 'vxrnetworks' | 'vxrnetworksvpnstatus';

/** The client's data directory, where the backend keeps what the host reads by itself. */
export interface Disk {
  exists(path: string): boolean;
  /** Empty when there is no such file. */
  read(path: string): string;
  write(path: string, content: string, encoding?: 'base64'): void;
  remove(path: string): void;
}

/** What outlives the backend's process; plain JSON. */
export interface Store {
  accounts: Account[];
  profiles: Profile[];
  /** The file name of the profile in use. */
  selectedProfile: string;
  /** What the company's certificate server has for the user. */
  certificates: Certificate[];
  /** Oldest first. */
  notifications: Notification[];
  settings: Settings;
  /** The newest version that the update server offers. */
  offeredVersion: string;
  protection: { enrolled: boolean; realtime: boolean; threatsStopped: number; since: string };
  lastScan: { finishedAt: string; filesScanned: number; findingsCount: number } | null;
  /** The last security check, as the pages saved it. */
  posture: { report: unknown; history: unknown };
  /** The stored entries of a tool, by its id. */
  toolEntries: Record<string, unknown[]>;
}

export interface Account {
  email: string;
  company_name: string;
  device_id: string;
  active: boolean;
  revoked: boolean;
  ws_connected: boolean;
  ws_url: string;
  gateways: string[];
  active_gateway: string;
}

export interface Identity {
  email: string;
  companyid: string;
  licenseid: string;
  commonname: string;
}
export interface Certificate extends Identity {
  name: string;
  profile: string;
  mfa: boolean;
}
export interface Profile extends Certificate {
  server: string;
  gateway_name: string;
  profile_type: string;
  company_name: string;
  /** An enrolment QR code is stored for it. */
  qr: boolean;
  /** It connects only after that code was shown. */
  scanFirst?: boolean;
}

export interface Notification {
  id: number;
  notification_type: string;
  message: string;
  /** Local time, as "2025-03-01 09:30:00". */
  date: string;
}

export interface Settings {
  autoConnect: boolean;
  silentAutoConnect: boolean;
  adapter: string;
  shareStatistics: boolean;
  usbPorts: string;
  admin: boolean;
  certificateServer: string;
}

/** A request as a route handler sees it. */
export interface Call {
  json: BackendRecord;
  query: Record<string, string>;
  files: UploadFilePart[];
}

/** A handler's way to answer with a failure. */
export class Refusal extends Error {
  readonly status: number;
  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

export const identityOf = ({ email, companyid, licenseid, commonname }: Identity): Identity => ({
  email,
  companyid,
  licenseid,
  commonname,
});

export const textOf = (value: unknown): string => (value === undefined || value === null ? '' : String(value).trim());

/** The answer that carries a picture in place of JSON. */
export const picture = (b64: string): EndpointResponse => ({
  ok: true,
  status: 200,
  headers: { 'Content-Type': 'image/png' },
  body_type: 'base64',
  body: b64,
});

export function localStamp(milliseconds: number): string {
  const date = new Date(milliseconds);
  const two = (value: number) => String(value).padStart(2, '0');
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-');
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')}`;
}
