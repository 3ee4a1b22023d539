/** The protection rules as the pages use them. Each call but that for the policy throws words fit to show. */
import { t } from 'i18next';
import type {
  ProtectionEvent,
  ProtectionRule,
  QuarantineItem,
  SecurityAlertAction,
  TrustedFile,
} from '../../../../../contract/endpoints/protectionRules.ts';
import { type Clock, systemClock } from '../../clock.ts';
import { fetchEndpointRecord } from '../../requests.ts';
import {
  awaitJob,
  type JobReply,
  pageQuery,
  readEntries,
  readPage,
  type SentEntry,
  sayingWhy,
} from '../protectionService.ts';
import { rulesErrorText } from './protectionRulesErrors.ts';

/** The feature that is the switch of the whole protection. */
export const REALTIME_PROTECTION_FEATURE = 'realtime-protection';

export interface ProtectionRulesState {
  categories: SentEntry<ProtectionRule>[];
  features: SentEntry<ProtectionRule>[];
  /** In the order in which they are shown. */
  groups: string[];
  /** The driver runs that can stop programs. */
  kernelActive: boolean;
  /** Rule files that an administrator added. */
  customCount: number;
  /** There is an account for whose sake this computer is protected. */
  enrolled: boolean;
}

export interface ProtectionPolicy {
  /** The organisation has a say in the settings. */
  managed: boolean;
  version: number;
  /** A date, or empty. */
  issuedAt: string;
  /** Exceptions that the organisation approved. */
  allowlistCount: number;
  /** What it says of a setting, by the setting's id. */
  byId: ReadonlyMap<string, string>;
}

export interface ProtectionStats {
  /** Threats stopped. */
  total: number;
  /** A date, or empty. */
  since: string;
}

export const UNMANAGED: ProtectionPolicy = {
  managed: false,
  version: 0,
  issuedAt: '',
  allowlistCount: 0,
  byId: new Map(),
};

/** Never throws: without an answer nothing is managed. */
export async function fetchProtectionPolicy(): Promise<ProtectionPolicy> {
  try {
    const policy = await fetchEndpointRecord('GET /widgets/protection-rules/policy');
    const settings = readEntries<{ id: string; state: string }>(policy.settings).filter(({ id }) => id);
    return {
      managed: Boolean(policy.managed),
      version: Number(policy.version) || 0,
      issuedAt: String(policy.issuedAt || ''),
      allowlistCount: Number(policy.allowlistCount) || 0,
      byId: new Map(settings.map(({ id, state }) => [String(id), String(state ?? '')])),
    };
  } catch {
    return UNMANAGED;
  }
}

export interface RuleLock {
  locked: boolean;
  reason: string;
}

/** What the organisation enforces can be turned on, but not off again. */
export const protectionRuleLock = ({ byId }: ProtectionPolicy, settingId: string, on = false): RuleLock =>
  on && byId.get(settingId) === 'enforced'
    ? { locked: true, reason: t('widgets.content.protectionRules.errors.requiredByOrganisation') }
    : { locked: false, reason: '' };

export const fetchProtectionCategories = (): Promise<ProtectionRulesState> =>
  calling(async () => {
    const state = await fetchEndpointRecord('GET /widgets/protection-rules/categories');
    return {
      categories: readEntries<ProtectionRule>(state.categories),
      features: readEntries<ProtectionRule>(state.features),
      groups: Array.isArray(state.groups) ? state.groups.map(String) : [],
      kernelActive: Boolean(state.kernelActive),
      customCount: Number(state.customCount) || 0,
      enrolled: state.enrolled !== false,
    };
  });

export const setProtectionRule = (
  id: string,
  enabled: boolean,
  kind: 'category' | 'feature' = 'category',
  clock: Clock = systemClock,
) =>
  calling(async () => {
    const reply = await fetchEndpointRecord('POST /widgets/protection-rules/categories', {
      json: { id, enabled, kind },
    });
    return awaitProtectionRulesJob(reply, clock);
  });

export const fetchProtectionStats = (): Promise<ProtectionStats> =>
  calling(async () => {
    const { total, since } = await fetchEndpointRecord('GET /widgets/protection-rules/stats');
    return { total: Number(total) || 0, since: String(since || '') };
  });

/** What was stopped, newest first; of one severity such as "HIGH", or of all. */
export const fetchProtectionHistory = (offset = 0, severity = '') =>
  calling(async () => {
    const query = { ...pageQuery(offset), ...(severity && { severity }) };
    return readPage<ProtectionEvent>(await fetchEndpointRecord('GET /widgets/protection-rules/history', { query }));
  });

export const fetchQuarantine = () =>
  calling(async () =>
    readEntries<QuarantineItem>((await fetchEndpointRecord('GET /widgets/protection-rules/quarantine')).entries),
  );

export const sendQuarantineAction = (id: string, action: 'restore' | 'delete', clock: Clock = systemClock) =>
  calling(async () => {
    const reply = await fetchEndpointRecord('POST /widgets/protection-rules/quarantine', { json: { id, action } });
    return awaitProtectionRulesJob(reply, clock);
  });

export const fetchTrustedFiles = () =>
  calling(async () =>
    readEntries<TrustedFile>((await fetchEndpointRecord('GET /widgets/protection-rules/trust')).entries),
  );

export const removeTrustedFile = (sha256: string, clock: Clock = systemClock) =>
  calling(async () => {
    const reply = await fetchEndpointRecord('DELETE /widgets/protection-rules/trust', { json: { sha256 } });
    return awaitProtectionRulesJob(reply, clock);
  });

/** The user's decision on an alert that was pushed. */
export const sendSecurityAlertAction = (id: string, action: SecurityAlertAction, clock: Clock = systemClock) =>
  calling(async () => {
    const reply = await fetchEndpointRecord('POST /widgets/protection-rules/alert', { json: { id, action } });
    return awaitProtectionRulesJob(reply, clock);
  });

export const awaitProtectionRulesJob = (reply: JobReply, clock?: Clock) =>
  awaitJob('GET /widgets/protection-rules/job', reply, clock);

const calling = <Result>(work: () => Promise<Result>) => sayingWhy(rulesErrorText, work);
