import type { BackendRecord } from '../../contract/index.ts';
import { textOf } from '../fields.ts';

/** Whether an event opens or closes the banner on the computer that is being controlled. */
export function hostIndicatorAction({ type, role, session_id }: BackendRecord): 'open' | 'close' | 'none' {
  if (!textOf(session_id).trim()) return 'none';
  if (type === 'session_ready') return role === 'host' ? 'open' : 'none';
  return isSessionEnd(type) ? 'close' : 'none';
}

export const isSessionEnd = (type: unknown): boolean =>
  type === 'session_ended' || type === 'session_failed' || type === 'session_denied';

export const hostIndicatorSessionType = ({ session_type }: BackendRecord): 'terminal' | 'screen' =>
  session_type === 'terminal' ? 'terminal' : 'screen';
