/** How this computer is shared: the quality of its picture, and whether a code opens it. The backend keeps both. */
import { t } from 'i18next';
import { fetchRdpSettings, type RdpSettings, saveRdpSettings } from '../../remote/remoteRequests.ts';
import { errorText } from '../../requests.ts';
import { createStore } from '../../store.ts';

export const LEAST_CODE_LENGTH = 8;

export interface SharingState extends RdpSettings {
  saving: boolean;
}

interface Surroundings {
  showError(text: string): void;
  showStatus(text: string): void;
}

type Change = Parameters<typeof saveRdpSettings>[0];

export type SharingSettings = ReturnType<typeof createSharingSettings>;

export function createSharingSettings({ showError, showStatus }: Surroundings) {
  const store = createStore<SharingState>({
    quality: 'native',
    unattendedEnabled: false,
    unattendedCodeSet: false,
    saving: false,
  });
  const change = (changes: Partial<SharingState>) => store.setState({ ...store.getState(), ...changes });

  /** Shows what is wanted at once, and takes it back when the backend refuses. Answers whether it was saved. */
  async function save(wanted: Change, shown: Partial<RdpSettings> = {}): Promise<boolean> {
    const before = store.getState();
    if (before.saving) return false;
    change({ ...shown, saving: true });
    try {
      change({ ...(await saveRdpSettings(wanted)), saving: false });
      return true;
    } catch (error) {
      store.setState(before);
      showError(errorText(error) || t('widgets.content.rdp.couldNotSaveSetting'));
      return false;
    }
  }

  return {
    getState: store.getState,
    subscribe: store.subscribe,

    load(): void {
      fetchRdpSettings().then(
        (settings) => store.getState().saving || change(settings),
        () => {}, // What is shown stays.
      );
    },
    setQuality: (quality: string) => save({ quality }, { quality }),
    setUnattended: (enabled: boolean) => save({ unattended_enabled: enabled }, { unattendedEnabled: enabled }),
    async saveCode(code: string): Promise<boolean> {
      if (code.length < LEAST_CODE_LENGTH) {
        showError(t('widgets.content.rdp.unattendedCodeTooShort'));
        return false;
      }
      const saved = await save({ unattended_code: code });
      if (!saved) return false;
      showError('');
      showStatus(t('widgets.content.rdp.unattendedCodeSaved'));
      return true;
    },
    async removeCode(): Promise<void> {
      if (await save({ unattended_clear: true })) showStatus(t('widgets.content.rdp.unattendedCodeCleared'));
    },
  };
}
