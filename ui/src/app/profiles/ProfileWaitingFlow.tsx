import { TkButton } from '../kit/tool/Buttons.tsx';
import { ProfilesHead } from './ProfilesHead.tsx';
import type { AddProfileFlowState, ProfilesView } from './useAddProfile.ts';

type WaitingView = Extract<ProfilesView, { name: 'waiting' }>;

export function ProfileWaitingFlow({ flow, view }: { flow: AddProfileFlowState; view: WaitingView }) {
  return (
    <>
      <ProfilesHead title="Add New Profile" onBack={view.starting ? undefined : flow.showMain} />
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
        <h2>Preparing New Profile</h2>
        <p className="profiles-copy">{waitingDescription(view)}</p>
      </div>
      {!view.starting && (
        <footer className="profiles-waiting__foot">
          <TkButton onClick={flow.cancelWaiting}>Cancel</TkButton>
          <p className="profiles-copy">Certificate will be burned if you cancel.</p>
        </footer>
      )}
    </>
  );
}

export function waitingDescription({ method, target, starting }: WaitingView): string {
  const { label, email } = target;
  if (method !== 'ad' && method !== 'local-ad') {
    return starting
      ? `Starting certificate registration for ${email}. An email confirmation may still be required before the certificate is fetched.`
      : `An email confirmation may be required for ${email}. Once confirmed, the certificate will be fetched automatically.`;
  }
  const signIn = method === 'ad' ? 'Microsoft AD sign-in' : 'Local AD sign-in';
  return starting
    ? `Starting certificate registration for ${label}. ${signIn} does not require email confirmation.`
    : `Fetching the certificate for ${label}. Email confirmation is not required for ${signIn}.`;
}
