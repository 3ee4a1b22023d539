/** What the backend and its pushes carry between host and pages. */

/** Every payload that the host builds is stamped with the time, in milliseconds since the epoch. */
export interface Stamped {
  ts: number;
}
interface FromSocket extends Stamped {
  source: 'socket';
}

export type BackendRecord = Record<string, unknown>;

export interface UploadFilePart {
  field: string;
  filename: string;
  content_type: string;
  /** The whole file, as base64. */
  data: string;
}

/** A file that the host reads from the disk and sends on piece by piece: no text of a page can hold a large one. */
export interface LocalFilePart extends Omit<UploadFilePart, 'data'> {
  path: string;
}

/** A backend call as a page sends it. */
export interface EndpointRequest {
  path: string;
  method: string;
  headers: Record<string, string>;
  query?: Record<string, string>;
  json?: unknown;
  form?: Record<string, string>;
  files?: (UploadFilePart | LocalFilePart)[];
}

export interface EndpointResponse {
  requestId?: number;
  ok: boolean;
  status: number;
  headers?: Record<string, string>;
  /** How `body` is to be read: "json", "text", or another kind such as "base64". */
  body_type: string;
  body: unknown;
  error?: string | null;
}

/** The backend bridge started over; every call that was under way has failed. */
export interface BackendResetEvent extends Stamped {
  reason: string;
}

/** The backend stopped by itself. */
export interface BackendStopNotice extends Stamped {
  summary: string;
  request: string;
  /** False once the host has given up restarting it by itself. */
  willRetry: boolean;
}

export interface AuthStartedEvent {
  status?: string;
  error?: string;
  auth_url?: string;
  requestId?: number;
}

/** The outcome of a directory sign-in, as the backend words it. */
export interface AuthResultPayload {
  auth_page?: string;
  auth_provider?: string;
  provider?: string;
  email?: string | string[];
  cid_list?: string[];
  lid_list?: string[];
  cname_list?: string[];
  name_list?: string[];
  error?: string;
}

/**
 * The push channel `vpn-status` carries three things, told apart by their keys: the tunnel's state,
 * a question about an incoming file, and the withdrawal of such a question.
 */
export type VpnStatusEvent = VpnStateEvent | QkdQuestionEvent | QkdQuestionClosedEvent;
export interface VpnStateEvent extends FromSocket {
  state: string;
  /** The backend ended the attempt as failed. */
  abort: boolean;
  reason: string;
}
export interface QkdQuestionEvent extends FromSocket {
  qkd_receive: string;
}
export interface QkdQuestionClosedEvent extends FromSocket {
  qkd_receive_closed: true;
  closed_prompt: string;
}

/** Bytes through the tunnel since it came up. */
export interface VpnTrafficEvent extends FromSocket {
  totalUpload: number;
  totalDownload: number;
}

export interface VpnLiveLogsEvent extends FromSocket {
  contextKey: string;
  profile: string;
  lineCount: number;
  lines: unknown[];
  logAvailable: boolean;
}

export interface NotificationCreatedEvent extends FromSocket {
  message: string;
  [field: string]: unknown;
}

export interface SecurityAlert extends Stamped {
  id?: string;
  verdict?: string;
  engine?: string;
  path?: string;
  reason?: string;
  actionable?: boolean;
  [field: string]: unknown;
}

/** An event of the remote-session broker. */
export interface RdpSessionEvent extends FromSocket {
  type?: string;
  session_id?: string;
  session_type?: string;
  role?: string;
  from_email?: string;
  from_device_id?: string;
  [field: string]: unknown;
}

export interface RdpPolicyEvent extends FromSocket {
  blocked: boolean;
  state: string;
  /** Absent when the backend did not say: the last known rule for terminals stands. */
  terminal_blocked?: boolean;
  terminal_state: string;
}

export interface WidgetEntriesChangedEvent extends FromSocket {
  widgetId: string;
}

/** A TOTP enrolment QR code, as a base64 PNG. */
export interface TotpQrEvent extends Stamped {
  b64: string;
}

export interface UsersUpdateEvent extends FromSocket {
  users: unknown;
}

export interface UpdateDownloadEvent extends Stamped {
  source: string;
  event_type?: string;
  percent?: number | string;
  speed?: number | string;
  message?: string;
  update_download?: unknown;
  update_install?: unknown;
  [field: string]: unknown;
}

export interface QkdStatusEvent extends FromSocket {
  message: string;
  role: string;
  closed_prompt?: string;
}

export interface QkdProgressEvent extends Stamped {
  current?: number;
  total?: number;
  speed?: number;
  eta?: number;
  role?: string;
  [field: string]: unknown;
}

/** The user's answer to a question about an incoming file. */
export interface QkdPromptResponse {
  decision: 'Y' | 'N';
  save_path: string;
  /** The question that it answers, as it was asked. */
  promptText: string;
}
