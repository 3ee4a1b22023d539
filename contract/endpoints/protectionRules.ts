import type { BackendJobReply, Page, PageQuery } from './protectionService.ts';

export interface ProtectionRule {
  id: string;
  name: string;
  description: string;
  enabled: boolean;
  /** Installed, and supported on this computer. */
  available: boolean;
  /** It can prevent programs from starting. */
  blocking: boolean;
  group?: string;
  example?: string;
  caution?: string;
}

export interface ProtectionEvent {
  severity: 'CRITICAL' | 'HIGH' | 'MEDIUM' | 'LOW';
  desc: string;
  /** How many times it happened. */
  repeat?: number;
  detail?: string;
  timestamp: string;
  /** What detected it. */
  engine?: string;
}

export interface QuarantineItem {
  id: string;
  /** Where the file was. */
  path: string;
  reason: string;
  time: string;
}

export interface TrustedFile {
  /** The trust applies to this exact content, wherever the file is. */
  sha256: string;
  path: string;
  reason?: string;
  addedAt: string;
}

export type SecurityAlertAction = 'quarantine' | 'trust' | 'dismiss';

export interface ProtectionRulesCalls {
  'GET /widgets/protection-rules/categories': () => {
    categories: ProtectionRule[];
    features: ProtectionRule[];
    /** In display order. */
    groups: string[];
    /** This computer has an account, without which it is not protected. */
    enrolled: boolean;
    /** The driver that can block programs is running. */
    kernelActive: boolean;
    /** The number of rule files that an administrator added. */
    customCount: number;
  };
  'POST /widgets/protection-rules/categories': (sent: {
    json: { id: string; enabled: boolean; kind: 'category' | 'feature' };
  }) => BackendJobReply;
  /** The organisation's policy. */
  'GET /widgets/protection-rules/policy': () => {
    managed: boolean;
    version: number;
    issuedAt: string;
    /** The number of exceptions that it approved. */
    allowlistCount: number;
    /** A setting that is "enforced" cannot be turned off. */
    settings: { id: string; state: string }[];
  };
  'GET /widgets/protection-rules/stats': () => { total: number; since: string };
  'GET /widgets/protection-rules/history': (sent: {
    query: PageQuery & { severity?: string };
  }) => Page<ProtectionEvent>;
  'GET /widgets/protection-rules/quarantine': () => { entries: QuarantineItem[] };
  'POST /widgets/protection-rules/quarantine': (sent: {
    json: { id: string; action: 'restore' | 'delete' };
  }) => BackendJobReply;
  'GET /widgets/protection-rules/trust': () => { entries: TrustedFile[] };
  'DELETE /widgets/protection-rules/trust': (sent: { json: { sha256: string } }) => BackendJobReply;
  /** The user's decision on an alert that was pushed. */
  'POST /widgets/protection-rules/alert': (sent: {
    json: { id: string; action: SecurityAlertAction };
  }) => BackendJobReply;
  'GET /widgets/protection-rules/job': (sent: { query: { id: string } }) => BackendJobReply;
}
