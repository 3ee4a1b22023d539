import { lazy } from 'react';
import type { FilesRuntime } from '../files/filesRuntime.ts';
import { LoadedPart } from '../kit/LoadedPart.tsx';
import { RemoteSessionConsentPrompt } from '../remote/consent/RemoteSessionConsentPrompt.tsx';
import { SecurityAlertHost } from '../security/alerts/SecurityAlertHost.tsx';
import { AppShell } from '../shell/AppShell.tsx';
import { BackendNotice } from '../shell/BackendNotice.tsx';
import { useStore } from '../store.ts';
import { useRoot } from '../useRoot.ts';

const IncomingDialogs = lazy(() => import('../files/IncomingDialogs.tsx'));
const TotpQrModal = lazy(() => import('../accounts/TotpQrModal.tsx'));

/** The app, with the dialogs and notices that can appear on every page. */
export default function MainFrame() {
  const files = useStore(useRoot().files);
  return (
    <>
      <AppShell />
      <SecurityAlertHost />
      <RemoteSessionConsentPrompt />
      <EnrolmentQrDialog />
      {files && <TransferDialogs files={files} />}
      <BackendNotice />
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

function TransferDialogs({ files: { incoming } }: { files: FilesRuntime }) {
  const isOpen = useStore(incoming, ({ question, savedPath, aborted }) => Boolean(question || savedPath || aborted));
  return (
    <LoadedPart when={isOpen}>
      <IncomingDialogs incoming={incoming} />
    </LoadedPart>
  );
}
