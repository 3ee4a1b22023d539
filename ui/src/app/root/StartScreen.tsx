import { useTranslation } from 'react-i18next';
import { TkButton } from '../kit/tool/Buttons.tsx';
import { LoadingScreen } from '../shell/LoadingScreen.tsx';
import { useStore } from '../store.ts';
import { joinSentences } from '../typography.ts';
import { useRoot } from '../useRoot.ts';
import type { Screen } from './screen.ts';

/** Shown until the app opens. */
export function StartScreen({ screen }: { screen: Exclude<Screen, 'app'> }) {
  const { t } = useTranslation();
  const root = useRoot();
  switch (screen) {
    case 'signIn':
      return (
        <LoadingScreen
          title={t('nav.continueAuthentication')}
          description={t('nav.continueAuthenticationDescription')}
          action={<StartButton label={t('common.cancel')} onClick={root.signIn.cancel} />}
        />
      );
    case 'verifying':
      return (
        <LoadingScreen
          art="shield"
          title={t('nav.verifyingAccounts')}
          description={t('nav.verifyingAccountsDescription')}
        />
      );
    case 'preparing':
      return (
        <LoadingScreen
          art="shield"
          title={t('nav.preparingApplication')}
          description={t('nav.preparingApplicationDescription')}
        />
      );
    case 'failed':
      return <StartupFailed />;
  }
}

function StartupFailed() {
  const { t } = useTranslation();
  const root = useRoot();
  const { error } = useStore(root.startup);
  const notice = useStore(root.backendNotice);
  const stopped = notice && !notice.willRetry && joinSentences(t('common.backendStopped'), notice.summary);
  return (
    <LoadingScreen
      title={t('nav.startupFailed')}
      description={joinSentences(error || t('nav.startupFailedDescription'), stopped)}
      action={<StartButton label={t('common.retryStartup')} onClick={() => void root.startup.restartStartup()} />}
    />
  );
}

const StartButton = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <TkButton variant="primary" className="loading-screen__action" onClick={onClick}>
    {label}
  </TkButton>
);
