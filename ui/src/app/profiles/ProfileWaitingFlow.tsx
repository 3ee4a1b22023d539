import type { TFunction } from 'i18next';
import { useTranslation } from 'react-i18next';
import { TkButton } from '../kit/tool/Buttons.tsx';
import { ProfilesHead } from './ProfilesHead.tsx';
import type { AddProfileFlowState, ProfilesView } from './useAddProfile.ts';

type WaitingView = Extract<ProfilesView, { name: 'waiting' }>;

export function ProfileWaitingFlow({ flow, view }: { flow: AddProfileFlowState; view: WaitingView }) {
  const { t } = useTranslation();
  return (
    <>
      <ProfilesHead title={t('shell.profiles.new.title')} onBack={view.starting ? undefined : flow.showMain} />
      <div className="profiles-waiting" role="status">
        <span className="profiles-waiting__dots" aria-hidden="true">
          <i />
          <i />
          <i />
          <i />
          <i />
          <i />
          <i />
        </span>
        <h2>{t('shell.profiles.waiting.title')}</h2>
        <p className="profiles-copy">{waitingDescription(t, view)}</p>
      </div>
      {!view.starting && (
        <footer className="profiles-waiting__foot">
          <TkButton onClick={flow.cancelWaiting}>{t('common.cancel')}</TkButton>
          <p className="profiles-copy">{t('shell.profiles.waiting.cancelNote')}</p>
        </footer>
      )}
    </>
  );
}

function waitingDescription(t: TFunction, { method, target, starting }: WaitingView): string {
  const { label: name, email } = target;
  if (method !== 'ad' && method !== 'local-ad') {
    return t(starting ? 'shell.profiles.waiting.starting' : 'shell.profiles.waiting.fetching', { email });
  }
  const signIn = { name, method: t(`shell.profiles.methods.${method}.label`) };
  return t(starting ? 'shell.profiles.waiting.startingDirectory' : 'shell.profiles.waiting.fetchingDirectory', signIn);
}
