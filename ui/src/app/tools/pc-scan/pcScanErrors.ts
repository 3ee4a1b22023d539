/** What a failure of the scan service means; the service speaks English only. */
import { plainText } from '../../plainText.ts';

const PC_SCAN_ERROR_TEXTS = new Map([
  ['service_unavailable', 'Orvex protection is not running, so a scan cannot be started right now.'],
  ['already_running', 'A scan is already running.'],
  ['run_in_progress', 'This check is still running — cancel it or wait for it to finish before deleting it.'],
  ['bad_mode', 'That scan type is not recognised.'],
  ['bad_interval', 'That check-in period is not valid.'],
  ['thread_failed', 'Orvex could not start the scan. Try again in a moment.'],
  ['not_found', 'That finding is no longer available — it may already have been handled.'],
  [
    'not_a_file',
    'This finding was detected in a running program’s memory, not in a file, so it can only be dismissed here.',
  ],
  ['quarantine_failed', 'Could not move that file to quarantine (is it in use?).'],
  ['file_too_large', 'That file is too large to be trusted this way.'],
  ['hash_failed', 'Orvex could not read that file to identify it.'],
  ['trust_full', 'You have reached the maximum number of trusted files. Remove one before adding another.'],
  ['admin_required', 'This needs administrator approval. Approve the prompt to continue.'],
  [
    'no_auth_agent',
    'Orvex could not ask for administrator approval — no authentication agent is running in this desktop session.',
  ],
  ['empty_reply', 'Orvex protection did not respond. Try again in a moment.'],
  ['bad_request', 'That request could not be understood.'],
]);

/** A text that is no known code is taken for a sentence. */
export function pcScanErrorText(code: unknown): string {
  const text = plainText(code);
  return PC_SCAN_ERROR_TEXTS.get(text) ?? (text || 'Unable to reach Orvex protection.');
}
