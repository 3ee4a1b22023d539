/** Records of the security tools, the reminders and the assistant. */
import type { FileFilter } from './desktop.ts';
import type { FileCryptoMode } from './endpoints/fileEncryption.ts';

/** Every table of tools has it as its key, so that a tool which is missing in one of them does not compile. */
export type ToolId =
  | 'password-vault'
  | 'secure-notes'
  | 'protection-rules'
  | 'pc-scan'
  | 'link-inspector'
  | 'file-transfer'
  | 'zivra'
  | 'rdp'
  | 'file-encryption'
  | 'file-integrity'
  | 'tls-inspector'
  | 'network-diagnostics';

/** An answer whose further fields belong to the tool that asked. */
export type ToolReport = Record<string, unknown>;

/** Where a link's server sends whoever follows it. */
export interface LinkTrail {
  /** The link itself, and each address that it was sent on to. */
  hops: string[];
  /** The last address need not be the end. */
  incomplete: boolean;
}
/** Whether a site's name exists. */
export type NameAnswer = 'found' | 'missing' | 'unknown';

export interface CertificateSummary {
  /** Of whom or what it was made out to. */
  displayName: string;
  /** Empty when it names none; so are the other texts. */
  subjectOrganisation: string;
  issuerName: string;
  issuerOrganisation: string;
  /** In milliseconds. */
  notAfter: number | null;
  /** The sites that it is good for. */
  names: string[];
  /** What the authority checked of the owner. */
  validation: 'extended' | 'organisation' | 'domain' | 'unknown';
  signature: string;
  key: string;
  selfSigned: boolean;
  /** SHA-256 */
  fingerprint: string;
}
export interface TlsReport {
  host: string;
  port: number;
  /** By this computer. */
  trusted: boolean;
  /** The code of what is wrong with it; empty when it is trusted. */
  problem: string;
  version: string;
  /** The site's own certificate first; never empty. */
  chain: CertificateSummary[];
}
export type TlsFailure = 'badInput' | 'notFound' | 'timedOut' | 'unreachable' | 'noTLS';
export type TlsAnswer = { ok: true; report: TlsReport } | { ok: false; failure: TlsFailure };

export type NetworkTestId =
  'connection' | 'lookups' | 'honestAnswers' | 'roundTrip' | 'secureConnections' | 'plainTraffic' | 'proxy' | 'server';
/** They need no reference site, which an installation may lack. */
export const TESTS_WITHOUT_SITE: readonly NetworkTestId[] = ['connection', 'server'];
/** What a test found; the fields beside the status are its own. */
export interface NetworkTestResult {
  /** `info` says nothing about the connection. */
  status: 'passed' | 'notice' | 'warning' | 'failed' | 'info';
  offline?: boolean;
  link?: 'wifi' | 'ethernet' | 'connected';
  family?: 'both' | 'ipv6' | 'ipv4';
  vpn?: boolean;
  ms?: number;
  steady?: boolean;
  /** The reference site's host name; of "serverInfo" empty when the installation has none. */
  site?: string;
  /** Something answered, but with a certificate that this computer does not trust. */
  reached?: boolean;
  version?: string;
  /** Where somebody on the way led the request; empty when they answered it themselves. */
  redirectedTo?: string;
  untested?: boolean;
  /** A proxy's host and port. */
  server?: string;
  unknown?: boolean;
  /** The host name of the company's server; empty without one. */
  host?: string;
}

export interface PickFolderOptions {
  title?: string;
  defaultPath?: string;
}
export interface PickFilesOptions extends PickFolderOptions {
  multiple?: boolean;
  filters?: FileFilter[];
}

export interface FileCryptoStartOptions {
  mode: FileCryptoMode;
  path: string;
  passphrase: string;
  /** Null leaves it to the backend. */
  outputFolder: string | null;
}

export interface ImagesToPdfOptions {
  images: string[];
  name: string;
}
export type ImagesToPdfReply = { ok: true; path: string } | { ok: false; error: string };

export interface HashFileOptions {
  jobId: string;
  path: string;
}
export type HashFileReply =
  | { ok: true; size: number; fingerprints: { name: string; weak: boolean; hex: string }[] }
  | { ok: false; error: 'unreadable' | 'cancelled' };
export interface HashProgressEvent {
  jobId: string;
  /** From 0 to 1. */
  progress: number;
}

export type ReminderFrequency = 'daily' | 'weekly' | 'monthly';
export interface SecurityReminderRequest {
  on: boolean;
  frequency: ReminderFrequency;
  lastCheck: string | null;
  title: string;
  body: string;
}
export interface SecurityReminderState {
  on: boolean;
  frequency: ReminderFrequency;
  next: string | null;
  supported: boolean;
}

export type ZivraStatus = 'checking' | 'granted' | 'denied' | 'not_set_up' | 'unanswered';
export interface ZivraModel {
  id: string;
  label: string;
}
/** A provider of models that the company has. */
export interface ZivraConnection extends ZivraModel {
  models: ZivraModel[];
}
/** What a page may know of the assistant's availability; never its token. */
export interface ZivraAccessState {
  accountKey: string;
  accountKnown: boolean;
  enabled: boolean;
  status: ZivraStatus;
  blocked: { code: string; resetsAt: string } | null;
  connections: ZivraConnection[];
  defaultConnectionId: string;
  defaultModelId: string;
  zivraVersion: string;
}

export interface ZivraMessage {
  role: 'user' | 'assistant';
  content: string;
}
/** One turn of a conversation, with all that was said before it. */
export interface ZivraChatRequest {
  messages: ZivraMessage[];
  connectionId: string;
  modelId: string;
}
/** What the company's server sent; anything may be in `data`. */
export interface ZivraEvent {
  event: string;
  data: unknown;
}
export type ZivraChatReply = { ok: true; events: ZivraEvent[] } | { ok: false; code: string };
