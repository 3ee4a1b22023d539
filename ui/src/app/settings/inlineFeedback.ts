import { t } from 'i18next';
import type { Clock } from '../clock.ts';
import type { Slice } from '../slice.ts';

export interface InlineFeedback {
  tone: 'success' | 'error' | 'pending';
  text: string;
}
export type FeedbackKey = 'autoConnect' | 'silentAutoConnect' | 'adapterDriver' | 'statisticsSharing' | 'usbDrivers';
/** The short message beside each control. */
export type InlineFeedbacks = Record<FeedbackKey, InlineFeedback | null>;

const FEEDBACK_MS = 3000;

interface InlineFeedbackBoard {
  /** Shows "Saved" or "Error" for a few seconds, or "Saving..." until one of them replaces it. */
  show(key: FeedbackKey, tone: InlineFeedback['tone']): void;
  dispose(): void;
}

export function createInlineFeedback(feedbacks: Slice<InlineFeedbacks>, clock: Clock): InlineFeedbackBoard {
  const timers = new Map<FeedbackKey, () => void>();
  const texts = { success: 'common.saved', error: 'common.error', pending: 'common.saving' } as const;
  return {
    show(key, tone) {
      timers.get(key)?.();
      timers.delete(key);
      feedbacks.change({ [key]: { tone, text: t(texts[tone]) } });
      if (tone !== 'pending')
        timers.set(
          key,
          clock.after(FEEDBACK_MS, () => feedbacks.change({ [key]: null })),
        );
    },
    dispose() {
      for (const stop of timers.values()) stop();
    },
  };
}
