import type { TextKey } from '../../i18n.ts';
import { protectionErrorText } from '../protectionService.ts';

/** The texts for the error codes of the scan service. */
const PC_SCAN_ERROR_TEXTS = new Map<string, TextKey>([
  ['service_unavailable', 'widgets.content.pcScan.errors.notRunning'],
  ['already_running', 'widgets.content.pcScan.errors.alreadyRunning'],
  ['run_in_progress', 'widgets.content.pcScan.errors.runInProgress'],
  ['bad_mode', 'widgets.content.pcScan.errors.badMode'],
  ['bad_interval', 'widgets.content.pcScan.errors.badInterval'],
  ['thread_failed', 'widgets.content.pcScan.errors.notStarted'],
  ['not_found', 'widgets.content.pcScan.errors.notFound'],
  ['not_a_file', 'widgets.content.pcScan.errors.notAFile'],
  ['quarantine_failed', 'widgets.content.pcScan.errors.quarantineFailed'],
  ['file_too_large', 'widgets.content.protectionRules.errors.fileTooLarge'],
  ['hash_failed', 'widgets.content.pcScan.errors.hashFailed'],
  ['trust_full', 'widgets.content.protectionRules.errors.trustFull'],
  ['admin_required', 'widgets.content.pcScan.errors.adminRequired'],
  ['no_auth_agent', 'widgets.content.pcScan.errors.noAuthAgent'],
  ['empty_reply', 'widgets.content.protectionRules.errors.emptyReply'],
  ['bad_request', 'widgets.content.pcScan.errors.badRequest'],
]);

export const pcScanErrorText = (code: unknown): string => protectionErrorText(PC_SCAN_ERROR_TEXTS, code);
