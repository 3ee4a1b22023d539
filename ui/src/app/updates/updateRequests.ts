import type { AnswerTo } from '../../../../contract/index.ts';
import { fetchEndpointRecord } from '../requests.ts';

/** `quick` is for checks in the background. */
export const checkForUpdate = ({ quick = false } = {}) =>
  fetchEndpointRecord('GET /check_update', { query: quick ? { quick: '1' } : {} });
export const startUpdate = () => fetchEndpointRecord('GET /start_update');
export const cancelUpdate = () => fetchEndpointRecord('GET /cancel_update');

/** Whether the backend has answered, but does not start the download. */
export function isStartRefused(reply: AnswerTo<'GET /start_update'>): boolean {
  const { status = reply } = reply;
  const text = (typeof status === 'string' ? status : JSON.stringify(status)).trim().toLowerCase();
  return text === 'error' || (text.includes('hasupdate') && text.includes('false'));
}

export const isCancelConfirmed = ({ cancelled, canceled }: AnswerTo<'GET /cancel_update'>): boolean =>
  cancelled === true || canceled === true;
