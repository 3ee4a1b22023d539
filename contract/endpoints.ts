/**
 * Every call that the backend answers, in one table: a file in `endpoints/` for each feature.
 *
 * A call is named by its method and path, followed by what is sent along and what comes back:
 *
 *   'POST /select_gateway': (sent: { json: AccountKey & { gateway: string } }) => void;
 *
 * What has no path is an action of the backend, which only the host asks for. Both ends are derived from
 * this table: the ways to call (`fetchEndpoint` and its kin in the pages, `callBackend` in the host) and
 * the routes that the simulated backend must have.
 */
import type { AccountCalls } from './endpoints/accounts.ts';
import type { FileEncryptionCalls } from './endpoints/fileEncryption.ts';
import type { FileCalls } from './endpoints/files.ts';
import type { NotificationCalls } from './endpoints/notifications.ts';
import type { PcScanCalls } from './endpoints/pcScan.ts';
import type { ProfileCalls } from './endpoints/profiles.ts';
import type { ProtectionRulesCalls } from './endpoints/protectionRules.ts';
import type { RemoteSessionCalls } from './endpoints/remoteSessions.ts';
import type { SecurityCheckCalls } from './endpoints/securityCheck.ts';
import type { SettingsCalls } from './endpoints/settings.ts';
import type { SignInCalls } from './endpoints/signIn.ts';
import type { ToolEntryCalls } from './endpoints/toolEntries.ts';
import type { TunnelCalls } from './endpoints/tunnel.ts';
import type { UpdateCalls } from './endpoints/updates.ts';
import type { ZivraCalls } from './endpoints/zivra.ts';

export interface BackendCalls
  extends AccountCalls,
    FileEncryptionCalls,
    FileCalls,
    NotificationCalls,
    PcScanCalls,
    ProfileCalls,
    ProtectionRulesCalls,
    RemoteSessionCalls,
    SecurityCheckCalls,
    SettingsCalls,
    SignInCalls,
    ToolEntryCalls,
    TunnelCalls,
    UpdateCalls,
    ZivraCalls {}

export type BackendCall = keyof BackendCalls;
export type Endpoint = Extract<BackendCall, `${string} /${string}`>;

/** What is sent along with a call: nothing, or one object. */
export type Sent<Call extends BackendCall> = Parameters<BackendCalls[Call]>;

/** An answer as it arrives: its fields have known names, but anything may be in them. */
export type Unread<Answer> = { [Field in keyof Answer | 'error' | 'message']?: unknown };
export type AnswerTo<Call extends BackendCall> = Unread<ReturnType<BackendCalls[Call]>>;

/** Pages send the shared secret with every call but those of the tools and of remote sessions. */
export const carriesSecret = (path: string): boolean => !/^\/(widgets|posture|rdp|term)\//.test(path);
