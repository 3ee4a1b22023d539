import { useEffect, useEffectEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { SuccessIcon } from '../kit/icons.ts';
import './accounts.css';

const NOTICE_MS = 4000;

/** Says for a moment that an account was added or removed. */
export function AccountNotice({ notice, onDone }: { notice: string; onDone: () => void }) {
  const { t } = useTranslation();
  const done = useEffectEvent(onDone);
  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(() => done(), NOTICE_MS);
    return () => clearTimeout(timer);
  }, [notice]);
  if (notice !== 'added' && notice !== 'removed') return null;
  return (
    <p className="accounts-notice" role="status">
      <SuccessIcon size={16} />
      {t(`accounts.${notice}`)}
    </p>
  );
}
