import { fetchEndpoint, secretHeaders } from '../requests.ts';

export interface UpdateCheckReply {
  version?: string;
  /** Set when the update server could not be reached. */
  error?: unknown;
}
export interface UpdateStartReply {
  status?: unknown;
  message?: string;
}
export interface UpdateCancelReply {
  cancelled?: boolean;
  canceled?: boolean;
  /** "too-late" when the download can no longer be cancelled. */
  status?: string;
  message?: string;
}

const get = async <Reply>(path: string, query?: Record<string, string>) =>
  (await fetchEndpoint<Reply | null>(path, { headers: await secretHeaders(), query })) ?? ({} as Partial<Reply>);

/** The quick form is for looks that the user did not ask for. */
export const checkForUpdate = ({ quick = false } = {}) =>
  get<UpdateCheckReply>('/check_update', quick ? { quick: '1' } : undefined);
export const startUpdate = () => get<UpdateStartReply>('/start_update');
export const cancelUpdate = () => get<UpdateCancelReply>('/cancel_update');

/** The backend answered, but will download nothing. */
export function isStartRefused(reply: UpdateStartReply): boolean {
  const { status = reply } = reply;
  const text = (typeof status === 'string' ? status : JSON.stringify(status)).trim().toLowerCase();
  return text === 'error' || (text.includes('hasupdate') && text.includes('false'));
}

export const isCancelConfirmed = ({ cancelled, canceled }: UpdateCancelReply): boolean =>
  cancelled === true || canceled === true;
