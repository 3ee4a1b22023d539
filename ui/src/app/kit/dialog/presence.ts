import { useState } from 'react';
import { useExpiry } from '../useExpiry.ts';

export type PresenceState = 'shown' | 'entering' | 'leaving' | 'gone';

const PRESENCE_LEAVE_MS = 250;

/** Keeps a layer on the page while it fades out. Render it until `gone`, with the state in `data-presence`. */
export function usePresence(visible: boolean): PresenceState {
  const [state, setState] = useState<PresenceState>(visible ? 'shown' : 'gone');
  const isVisible = state === 'shown' || state === 'entering';
  if (visible && !isVisible) setState('entering');
  if (!visible && isVisible) setState('leaving');
  useExpiry(state === 'leaving', PRESENCE_LEAVE_MS, () => setState('gone'));
  return state;
}
