/** The address of the company's certificate server (PXDS). An http address has to be confirmed. */
import { t } from 'i18next';
import { shownError } from '../shownError.ts';
import type { Slice } from '../slice.ts';
import { changePxdsServer } from './settingsRequests.ts';

export interface AdvancedSettings {
  currentValue: string;
  draftValue: string;
  saving: boolean;
  error: string;
  success: string;
  showHttpConfirm: boolean;
  pendingHttpValue: string;
}

export const INITIAL_ADVANCED: AdvancedSettings = {
  currentValue: '',
  draftValue: '',
  saving: false,
  error: '',
  success: '',
  showHttpConfirm: false,
  pendingHttpValue: '',
};

type NormalizedUrl = { url: string; protocol: 'http' | 'https' } | { error: string };

/** Adds https to an address without a scheme. */
export function normalizePxdsServerUrl(draft: string): NormalizedUrl {
  const typed = draft.trim();
  if (!typed) return { error: t('settings.errors.enterPxdsUrl') };
  const url = /^https?:\/\//i.test(typed) ? typed : `https://${typed}`;
  if (!URL.canParse(url)) return { error: t('settings.errors.invalidUrl') };
  return { url, protocol: /^http:/i.test(url) ? 'http' : 'https' };
}

export function createCertificateServer(advanced: Slice<AdvancedSettings>) {
  const closed = { showHttpConfirm: false, pendingHttpValue: '' };

  async function saveAdvancedServer(url: string): Promise<boolean> {
    if (!url) return false;
    advanced.change({ ...closed, saving: true, error: '', success: '' });
    try {
      const { success } = await changePxdsServer(url);
      const words = typeof success === 'string' && success.trim();
      advanced.change({
        currentValue: url,
        draftValue: url,
        saving: false,
        success: words || t('settings.advanced.savedSuccessfully'),
      });
      return true;
    } catch (error) {
      advanced.change({ saving: false, error: shownError(error, t('settings.errors.saveFailed')) });
      return false;
    }
  }

  return {
    /** Sets the address from the start-up data, but keeps one that is being edited. */
    seed(server: string) {
      const currentValue = server.trim();
      if (currentValue) advanced.change({ currentValue, draftValue: advanced.get().draftValue || currentValue });
    },
    actions: {
      setAdvancedServerDraft: (draftValue: string) => advanced.change({ draftValue, error: '', success: '' }),
      resetAdvancedServerDraft: () =>
        advanced.change({ ...closed, draftValue: advanced.get().currentValue, error: '', success: '' }),
      async submitAdvancedServer(): Promise<boolean> {
        const normalized = normalizePxdsServerUrl(advanced.get().draftValue);
        if ('error' in normalized) {
          advanced.change({ error: normalized.error, success: '' });
          return false;
        }
        if (normalized.protocol === 'https') return saveAdvancedServer(normalized.url);
        advanced.change({ showHttpConfirm: true, pendingHttpValue: normalized.url, error: '', success: '' });
        return false;
      },
      closeHttpConfirm: () => advanced.change(closed),
      confirmHttpAdvancedServer: () => saveAdvancedServer(advanced.get().pendingHttpValue.trim()),
    },
  };
}
export type CertificateServerActions = ReturnType<typeof createCertificateServer>['actions'];
