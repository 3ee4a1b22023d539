import { Component, type ComponentType, type ErrorInfo, type ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { ErrorIcon } from '../kit/icons.ts';
import { UiDisc } from '../kit/page/Marks.tsx';
import { TkButton } from '../kit/tool/Buttons.tsx';
import { createPageLog } from '../pageLog.ts';
import { errorText } from '../requests.ts';
import { LoadingScreen } from './LoadingScreen.tsx';
import '../kit/notYet.css';

const log = createPageLog('app');

interface FailsafeProps {
  fallback: ComponentType<{ reason: string }>;
  children: ReactNode;
}

/**
 * Keeps a part of the window that cannot be drawn from taking the rest with it. The likeliest cause is an
 * update that replaced the client's files while it ran: what is loaded only when it is opened is gone then.
 */
export class Failsafe extends Component<FailsafeProps, { reason: string | null }> {
  override state = { reason: null };

  static getDerivedStateFromError = (error: unknown) => ({ reason: errorText(error) });

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    log(`A part of the window failed: ${errorText(error)}`, { componentStack }, 'error');
  }

  override render() {
    const { fallback: Fallback, children } = this.props;
    return this.state.reason === null ? children : <Fallback reason={this.state.reason} />;
  }
}

/** Loading the page anew finds the files as they are now. */
function ReloadButton() {
  const { t } = useTranslation();
  return (
    <TkButton variant="primary" className="loading-screen__action" onClick={() => window.location.reload()}>
      {t('common.tryAgain')}
    </TkButton>
  );
}

export function PageFailed({ reason }: { reason: string }) {
  const { t } = useTranslation();
  return (
    <section className="not-yet" role="alert">
      <UiDisc icon={ErrorIcon} tone="red" size={56} glows={false} />
      <h1 className="not-yet__title">{t('common.error')}</h1>
      <p className="not-yet__text">{reason}</p>
      <ReloadButton />
    </section>
  );
}

export function WindowFailed({ reason }: { reason: string }) {
  const { t } = useTranslation();
  return <LoadingScreen title={t('common.error')} description={reason} action={<ReloadButton />} />;
}
