import { lazy } from 'react';
import { LoadedPart } from '../kit/LoadedPart.tsx';
import { RemoteSessionConsentPrompt } from '../remote/consent/RemoteSessionConsentPrompt.tsx';
import { SecurityAlertHost } from '../security/alerts/SecurityAlertHost.tsx';
import { AppShell } from '../shell/AppShell.tsx';
import { BackendNotice } from '../shell/BackendNotice.tsx';
import { useStore } from '../store.ts';
import { useRoot } from '../useRoot.ts';

const TotpQrModal = lazy(() => import('../accounts/TotpQrModal.tsx'));

/** The app behind the start-up screens, and what may lie above all of its pages. */
export default function MainFrame() {
  return (
    <>
      <AppShell />
      <EnrolmentQrDialog />
      <RemoteSessionConsentPrompt />
      <BackendNotice />
      <SecurityAlertHost />
    </>
  );
}

function EnrolmentQrDialog() {
  const { enrolmentQr } = useRoot();
  const isOpen = useStore(enrolmentQr, ({ imageUrl }) => imageUrl !== '');
  return (
    <LoadedPart when={isOpen}>
      <TotpQrModal />
    </LoadedPart>
  );
}
