import { useEffect, useEffectEvent } from 'react';
import { useTranslation } from 'react-i18next';
import type { BackendStopNotice } from '../../../../contract/index.ts';
import { WarningIcon } from '../kit/icons.ts';

export const BACKEND_NOTICE_MS = 12_000;

interface BackendNoticeProps {
  notice: BackendStopNotice | null;
  onDone: () => void;
}

/** Says for a while that the backend stopped. */
export function BackendNotice({ notice, onDone }: BackendNoticeProps) {
  const { t } = useTranslation();
  const ts = notice?.ts;
  const done = useEffectEvent(onDone);
  useEffect(() => {
    if (!ts) return;
    const timer = setTimeout(() => done(), BACKEND_NOTICE_MS);
    return () => clearTimeout(timer);
  }, [ts]);

  if (!notice) return null;
  const { summary, request, willRetry } = notice;
  const text = willRetry ? t('common.backendRestarting') : t('common.backendStopped');
  return (
    <div className="backend-notice" role="status" aria-live="polite">
      <p className="account-notice account-notice--warn">
        <WarningIcon size={14} />
        <span>{[text, summary, request && `(${request})`].filter(Boolean).join(' ')}</span>
      </p>
    </div>
  );
}
