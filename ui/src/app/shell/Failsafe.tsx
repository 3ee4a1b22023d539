import { Component, type ComponentType, type ErrorInfo, type ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { ErrorIcon } from '../kit/icons.ts';
import { UiDisc } from '../kit/page/Marks.tsx';
import { TkButton } from '../kit/tool/Buttons.tsx';
import { createPageLog } from '../pageLog.ts';
import { errorText } from '../requests.ts';
import { LoadingScreen } from './LoadingScreen.tsx';
import './pageFailed.css';

const log = createPageLog('app');

interface FailsafeProps {
  fallback: ComponentType;
  children: ReactNode;
}

/**
 * Shows a replacement for a part of the window that fails to render. The most likely cause is an update that
 * has replaced the files of the running client, so that code for other pages can no longer be loaded.
 */
export class Failsafe extends Component<FailsafeProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError = () => ({ failed: true });

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    log(`A part of the window failed: ${errorText(error)}`, { componentStack }, 'error');
  }

  override render() {
    const { fallback: Fallback, children } = this.props;
    return this.state.failed ? <Fallback /> : children;
  }
}

/** Reloading the page loads the current files. */
function ReloadButton() {
  const { t } = useTranslation();
  return (
    <TkButton variant="primary" className="loading-screen__action" onClick={() => window.location.reload()}>
      {t('common.reload')}
    </TkButton>
  );
}

export function PageFailed() {
  const { t } = useTranslation();
  return (
    <section className="page-failed" role="alert">
      <UiDisc icon={ErrorIcon} tone="red" size={56} glows={false} />
      <h1 className="page-failed__title">{t('common.pageFailed')}</h1>
      <p className="page-failed__text">{t('common.pageFailedCopy')}</p>
      <ReloadButton />
    </section>
  );
}

export function WindowFailed() {
  const { t } = useTranslation();
  return (
    <LoadingScreen title={t('common.pageFailed')} description={t('common.pageFailedCopy')} action={<ReloadButton />} />
  );
}
