/** What a failure of the protection service means; the service speaks English only. */
import { plainText } from '../../plainText.ts';

const NOT_RUNNING = 'Orvex protection is not running, so settings cannot be changed right now.';
const UNKNOWN_SETTING = 'That protection setting is not recognised by this version of Orvex.';

const PROTECTION_ERROR_TEXTS = new Map([
  ['service_unavailable', NOT_RUNNING],
  ['rules_unavailable', 'Protection rules are not installed on this device.'],
  ['rule_file_missing', 'That rule file is missing. Updating or reinstalling Orvex will restore it.'],
  ['unknown_category', UNKNOWN_SETTING],
  ['unknown_feature', UNKNOWN_SETTING],
  [
    'admin_required',
    'Changing protection settings needs administrator approval. Approve the prompt to make the change.',
  ],
  [
    'no_auth_agent',
    'Orvex could not ask for administrator approval: this Orvex window is not attached to your desktop session, so no approval prompt can appear. Start Orvex from the dock or Activities (not from a terminal, a script or a service) and try again.',
  ],
  ['helper_not_installed', 'Orvex protection is not installed on this device.'],
  ['helper_not_running', NOT_RUNNING],
  ['helper_permission_denied', 'Orvex protection refused the request. Reinstalling Orvex will restore access.'],
  ['user_cancelled', 'Change cancelled — nothing was modified.'],
  ['timed_out', 'The admin approval prompt timed out. Try again.'],
  ['elevation_failed', 'Orvex could not request administrator approval. Try again.'],
  ['driver_unavailable', "This needs Orvex's protection driver, which is not running on this computer."],
  ['driver_rejected', "Orvex's protection driver would not apply the change. Try again in a moment."],
  ['empty_reply', 'Orvex protection did not respond. Try again in a moment.'],
  ['bad_request', 'That protection setting could not be understood.'],
  ['quarantine_unavailable', 'The quarantine folder is not available on this device.'],
  ['not_found', 'That item is no longer in quarantine.'],
  [
    'path_occupied',
    'A file already exists where this one came from, so it was not put back. Move or rename that file first.',
  ],
  ['bad_metadata', 'This quarantined item is damaged and cannot be restored.'],
  ['bad_id', 'That quarantined item is not recognised.'],
  ['file_too_large', 'That file is too large to be trusted this way.'],
  ['hash_failed', 'Orvex could not read that file to identify it, so it was not trusted.'],
  ['trust_full', 'You have reached the maximum number of trusted files. Remove one before adding another.'],
  ['policy_requires_on', 'Your organisation requires this protection to stay on, so it cannot be turned off.'],
  ['policy_forbids', 'Your organisation has turned this protection off for all company devices.'],
]);

/** A text that is no known code is taken for a sentence. */
export function rulesErrorText(code: unknown): string {
  const text = plainText(code);
  const known = PROTECTION_ERROR_TEXTS.get(text);
  if (known) return known;
  if (text.startsWith('move_failed')) {
    return 'The change could not be applied. Try again, and update Orvex if it keeps failing.';
  }
  return text || 'Unable to reach Orvex protection.';
}
