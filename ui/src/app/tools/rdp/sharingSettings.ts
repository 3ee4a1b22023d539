/** How this computer is shared: the quality of its picture, and whether a code opens it. The backend keeps both. */
import { t } from 'i18next';
import { type Clock, delay } from '../../clock.ts';
import { fetchRdpSettings, type RdpSettings, saveRdpSettings } from '../../remote/remoteRequests.ts';
import { shownError } from '../../shownError.ts';
import { createStore } from '../../store.ts';

export const LEAST_CODE_LENGTH = 8;
const ASK_AGAIN_MS = 5000;

interface SharingState extends RdpSettings {
  saving: boolean;
}

interface Surroundings {
  showError(text: string): void;
  showStatus(text: string): void;
}

type Change = Parameters<typeof saveRdpSettings>[0];

export type SharingSettings = ReturnType<typeof createSharingSettings>;

export function createSharingSettings({ showError, showStatus }: Surroundings, clock: Clock) {
  const store = createStore<SharingState>({
    quality: 'native',
    unattendedEnabled: false,
    unattendedCodeSet: false,
    saving: false,
  });
  const change = (changes: Partial<SharingState>) => store.setState({ ...store.getState(), ...changes });

  const refuse = (reason: string) => {
    showError(reason);
    return reason;
  };

  /** Shows what is wanted at once, and takes it back when the backend refuses. Answers why; nothing when it was saved. */
  async function save(wanted: Change, shown: Partial<RdpSettings> = {}): Promise<string> {
    const before = store.getState();
    if (before.saving) return '';
    change({ ...shown, saving: true });
    try {
      change({ ...(await saveRdpSettings(wanted)), saving: false });
      return '';
    } catch (error) {
      store.setState(before);
      return refuse(shownError(error, t('widgets.content.rdp.couldNotSaveSetting')));
    }
  }

  return {
    getState: store.getState,
    subscribe: store.subscribe,

    /** Another window may change them too, and access that stands open must never look closed for long. */
    async follow(signal: AbortSignal): Promise<void> {
      for (; !signal.aborted; await delay(ASK_AGAIN_MS, clock)) {
        const before = store.getState();
        const settings = await fetchRdpSettings().catch(() => null);
        // What was changed here meanwhile is newer.
        if (settings && !before.saving && store.getState() === before) change(settings);
      }
    },
    setQuality: (quality: string) => save({ quality }, { quality }),
    setUnattended: (enabled: boolean) => save({ unattended_enabled: enabled }, { unattendedEnabled: enabled }),
    async saveCode(code: string): Promise<string> {
      if (code.length < LEAST_CODE_LENGTH) return refuse(t('widgets.content.rdp.unattendedCodeTooShort'));
      const failure = await save({ unattended_code: code });
      if (failure) return failure;
      showError('');
      showStatus(t('widgets.content.rdp.unattendedCodeSaved'));
      return '';
    },
    async removeCode(): Promise<string> {
      const failure = await save({ unattended_clear: true });
      if (!failure) showStatus(t('widgets.content.rdp.unattendedCodeCleared'));
      return failure;
    },
  };
}
