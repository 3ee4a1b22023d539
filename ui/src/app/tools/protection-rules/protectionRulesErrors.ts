import { t } from 'i18next';
import type { TextKey } from '../../i18n.ts';
import { plainText } from '../../plainText.ts';
import { protectionErrorText } from '../protectionService.ts';

/** The texts for the error codes of the protection service. */
const PROTECTION_ERROR_TEXTS = new Map<string, TextKey>([
  ['service_unavailable', 'widgets.content.protectionRules.errors.notRunning'],
  ['rules_unavailable', 'widgets.content.protectionRules.errors.rulesUnavailable'],
  ['rule_file_missing', 'widgets.content.protectionRules.errors.ruleFileMissing'],
  ['unknown_category', 'widgets.content.protectionRules.errors.unknownSetting'],
  ['unknown_feature', 'widgets.content.protectionRules.errors.unknownSetting'],
  ['admin_required', 'widgets.content.protectionRules.errors.adminRequired'],
  ['no_auth_agent', 'widgets.content.protectionRules.errors.noAuthAgent'],
  ['helper_not_installed', 'widgets.content.protectionRules.errors.notInstalled'],
  ['helper_not_running', 'widgets.content.protectionRules.errors.notRunning'],
  ['helper_permission_denied', 'widgets.content.protectionRules.errors.permissionDenied'],
  ['user_cancelled', 'widgets.content.protectionRules.errors.userCancelled'],
  ['timed_out', 'widgets.content.protectionRules.errors.timedOut'],
  ['elevation_failed', 'widgets.content.protectionRules.errors.elevationFailed'],
  ['move_failed', 'widgets.content.protectionRules.errors.notApplied'],
  ['driver_unavailable', 'widgets.content.protectionRules.errors.driverUnavailable'],
  ['driver_rejected', 'widgets.content.protectionRules.errors.driverRejected'],
  ['empty_reply', 'widgets.content.protectionRules.errors.emptyReply'],
  ['bad_request', 'widgets.content.protectionRules.errors.badRequest'],
  ['quarantine_unavailable', 'widgets.content.protectionRules.errors.quarantineUnavailable'],
  ['quarantine_failed', 'widgets.content.pcScan.errors.quarantineFailed'],
  ['not_found', 'widgets.content.protectionRules.errors.notFound'],
  ['path_occupied', 'widgets.content.protectionRules.errors.pathOccupied'],
  ['bad_metadata', 'widgets.content.protectionRules.errors.badMetadata'],
  ['bad_id', 'widgets.content.protectionRules.errors.badId'],
  ['file_too_large', 'widgets.content.protectionRules.errors.fileTooLarge'],
  ['hash_failed', 'widgets.content.protectionRules.errors.hashFailed'],
  ['trust_full', 'widgets.content.protectionRules.errors.trustFull'],
  ['policy_requires_on', 'widgets.content.protectionRules.errors.policyRequiresOn'],
  ['policy_forbids', 'widgets.content.protectionRules.errors.policyForbids'],
]);

export function rulesErrorText(code: unknown): string {
  // The backend adds details to this code.
  const isMoveFailure = plainText(code).startsWith('move_failed');
  return protectionErrorText(PROTECTION_ERROR_TEXTS, isMoveFailure ? 'move_failed' : code);
}

/** An alert that cannot be found was not in quarantine, unlike other items. */
export const alertErrorText = (code: unknown): string =>
  plainText(code) === 'not_found' ? t('widgets.content.pcScan.errors.notFound') : rulesErrorText(code);
