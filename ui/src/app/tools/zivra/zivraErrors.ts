import type { TFunction } from 'i18next';
import type { TextKey } from '../../i18n.ts';

const TEXTS = new Map<string, TextKey>([
  ['access_disabled', 'tools.zivra.errors.accessDisabled'],
  ['device_offline', 'tools.zivra.errors.deviceOffline'],
  ['invalid_token', 'tools.zivra.errors.invalidToken'],
  ['version_mismatch', 'tools.zivra.errors.versionMismatch'],
  ['connection_not_allowed', 'tools.zivra.errors.modelNotAllowed'],
  ['model_not_allowed', 'tools.zivra.errors.modelNotAllowed'],
  ['rate_limited', 'tools.zivra.errors.rateLimited'],
  ['control_tower_limit_reached', 'tools.zivra.errors.dailyLimit'],
  ['timeout', 'tools.zivra.errors.timeout'],
  ['unreachable', 'tools.zivra.errors.unreachable'],
  ['zivra_paused', 'tools.zivra.errors.paused'],
  ['provider_credit_exhausted', 'tools.zivra.errors.providerCredit'],
  ['anthropic_billing_error', 'tools.zivra.errors.providerCredit'],
  ['anthropic_402', 'tools.zivra.errors.providerCredit'],
  ['provider_rate_limited', 'tools.zivra.errors.providerBusy'],
  ['anthropic_rate_limit', 'tools.zivra.errors.providerBusy'],
  ['anthropic_429', 'tools.zivra.errors.providerBusy'],
  ['anthropic_529', 'tools.zivra.errors.providerBusy'],
  ['anthropic_overloaded', 'tools.zivra.errors.providerBusy'],
  ['provider_usage_unavailable', 'tools.zivra.errors.providerBusy'],
]);

/** Why a question failed, and when the next one is allowed. */
export interface ZivraFailure {
  code: string;
  resetsAt?: string;
}

export function zivraErrorText({ code, resetsAt }: ZivraFailure, t: TFunction, language: string): string {
  if (code !== 'token_budget_exceeded') return t(TEXTS.get(code) ?? 'tools.zivra.errors.generic');
  return t('tools.zivra.errors.allowanceSpent', { date: allowanceResetDate(resetsAt, language) });
}

const ZIVRA_BLOCK_TEXTS = new Map<string, TextKey>([
  ['token_budget_exceeded', 'tools.status.zivraAllowanceSpent'],
  ['zivra_paused', 'tools.status.zivraPaused'],
]);

/** A short explanation why the assistant currently takes no questions. */
export const zivraBlockText = (t: TFunction, code: string): string =>
  t(ZIVRA_BLOCK_TEXTS.get(code) ?? 'tools.status.zivraUnavailable');

/** Allowances are for a calendar month in UTC. */
export function allowanceResetDate(time: string | undefined, language: string, today = new Date()): string {
  const told = new Date(time ?? '');
  const nextMonth = new Date(Date.UTC(today.getUTCFullYear(), today.getUTCMonth() + 1));
  const date = Number.isNaN(told.getTime()) ? nextMonth : told;
  const text = date.toLocaleDateString(language || undefined, { day: 'numeric', month: 'long', timeZone: 'UTC' });
  // The platform writes "1 janvier".
  return language === 'fr' ? text.replace(/^1(?=\s)/, '1er') : text;
}
