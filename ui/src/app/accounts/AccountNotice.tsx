import { useTranslation } from 'react-i18next';
import { SuccessIcon } from '../kit/icons.ts';
import { useExpiry } from '../kit/useExpiry.ts';
import { useStore } from '../store.ts';
import { useRoot } from '../useRoot.ts';
import './accounts.css';

const NOTICE_MS = 4000;

/** Shows for a few seconds that an account was added or removed. */
export function AccountNotice() {
  const { t } = useTranslation();
  const { accountNotice } = useRoot();
  const notice = useStore(accountNotice);
  useExpiry(notice, NOTICE_MS, () => accountNotice.setState(''));
  if (notice !== 'added' && notice !== 'removed') return null;
  return (
    <p className="accounts-notice" role="status">
      <SuccessIcon size={16} />
      {t(`accounts.${notice}`)}
    </p>
  );
}
