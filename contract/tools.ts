/** Types for the security tools, the reminders and the assistant. */
import type { FileFilter } from './desktop.ts';

/** Every table of tools is keyed by it, so that a tool missing from one of them is a type error. */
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

/** An answer with fields that depend on the tool. */
export type ToolReport = Record<string, unknown>;

/** The redirects behind a link. */
export interface LinkTrail {
  /** The link itself, followed by each address that it redirects to. */
  hops: string[];
  /** There may be further redirects after the last address. */
  incomplete: boolean;
}
/** Whether a host name exists. */
export type NameAnswer = 'found' | 'missing' | 'unknown';

export interface CertificateSummary {
  /** The name of its owner. */
  displayName: string;
  /** Empty when missing, like the other strings. */
  subjectOrganisation: string;
  issuerName: string;
  issuerOrganisation: string;
  /** In milliseconds. */
  notAfter: number | null;
  /** The host names that it is valid for. */
  names: string[];
  /** How thoroughly the authority checked the owner. */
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
  /** Whether this computer trusts the certificate. */
  trusted: boolean;
  /** The error code of the verification; empty when the certificate is trusted. */
  problem: string;
  version: string;
  /** The site's own certificate first; never empty. */
  chain: CertificateSummary[];
}
export type TlsFailure = 'badInput' | 'notFound' | 'timedOut' | 'unreachable' | 'noTLS';
export type TlsAnswer = { ok: true; report: TlsReport } | { ok: false; failure: TlsFailure };

export type NetworkTestId =
  'connection' | 'lookups' | 'honestAnswers' | 'roundTrip' | 'secureConnections' | 'plainTraffic' | 'proxy' | 'server';
/** They work without a reference site, which an installation may not have. */
export const TESTS_WITHOUT_SITE: readonly NetworkTestId[] = ['connection', 'server'];
/** The result of a test; apart from the status, each test has fields of its own. */
export interface NetworkTestResult {
  /** `info` says nothing about the connection. */
  status: 'passed' | 'notice' | 'warning' | 'failed' | 'info';
  offline?: boolean;
  link?: 'wifi' | 'ethernet' | 'connected';
  family?: 'both' | 'ipv6' | 'ipv4';
  vpn?: boolean;
  ms?: number;
  steady?: boolean;
  /** The reference site's host name; "serverInfo" returns an empty one when the installation has none. */
  site?: string;
  /** A server answered, but with a certificate that this computer does not trust. */
  reached?: boolean;
  version?: string;
  /** Where the request was redirected by somebody in between; empty when they answered it themselves. */
  redirectedTo?: string;
  untested?: boolean;
  /** A proxy's host and port. */
  server?: string;
  unknown?: boolean;
  /** The host name of the company's server; empty without an account. */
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
export interface SecurityReminderSettings {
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
/** A provider of models that the company uses. */
export interface ZivraConnection extends ZivraModel {
  models: ZivraModel[];
}
/** Whether the assistant is available. It never contains the token. */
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
/** A question to the assistant, with the conversation so far. */
export interface ZivraChatRequest {
  messages: ZivraMessage[];
  connectionId: string;
  modelId: string;
}
/** An event from the company's server; `data` has not been validated. */
export interface ZivraEvent {
  event: string;
  data: unknown;
}
export type ZivraChatReply = { ok: true; events: ZivraEvent[] } | { ok: false; code: string };
