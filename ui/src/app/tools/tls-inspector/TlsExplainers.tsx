import { useTranslation } from 'react-i18next';
import { BadgeIcon, CalendarIcon, LockIcon, SecurityIcon } from '../../kit/icons.ts';
import { TkPanel, TkSectionLabel } from '../../kit/tool/Rows.tsx';
import { FindingRow } from '../findings/FindingRow.tsx';

const TLS_EXPLAINERS = [
  { id: 'trust', Icon: SecurityIcon },
  { id: 'checked', Icon: BadgeIcon },
  { id: 'expiry', Icon: CalendarIcon },
  { id: 'connection', Icon: LockIcon },
] as const;

/** What the tool looks at, for who opens it without a site. */
export function TlsExplainers() {
  const { t } = useTranslation();
  return (
    <>
      <TkSectionLabel>{t('tls.explainer.title')}</TkSectionLabel>
      <TkPanel>
        {TLS_EXPLAINERS.map(({ id, Icon }) => (
          <FindingRow
            key={id}
            concern="notice"
            Icon={Icon}
            title={t(`tls.explainer.${id}.title`)}
            detail={t(`tls.explainer.${id}.detail`)}
          />
        ))}
      </TkPanel>
    </>
  );
}
