import { useTranslation } from 'react-i18next';
import { AppWindowIcon, BadgeIcon, MaskIcon, MissingFolderIcon, RedirectIcon } from '../../kit/icons.ts';
import { TkPanel, TkSectionLabel } from '../../kit/tool/Rows.tsx';
import { FindingRow } from '../findings/FindingRow.tsx';

const LINK_EXPLAINERS = [
  { id: 'owner', Icon: BadgeIcon },
  { id: 'imitations', Icon: MaskIcon },
  { id: 'onward', Icon: RedirectIcon },
  { id: 'exists', Icon: MissingFolderIcon },
  { id: 'actions', Icon: AppWindowIcon },
] as const;

/** What the tool looks at, for who opens it without a link. */
export function LinkExplainers() {
  const { t } = useTranslation();
  return (
    <>
      <TkSectionLabel>{t('links.explainer.title')}</TkSectionLabel>
      <TkPanel>
        {LINK_EXPLAINERS.map(({ id, Icon }) => (
          <FindingRow
            key={id}
            concern="notice"
            Icon={Icon}
            title={t(`links.explainer.${id}.title`)}
            detail={t(`links.explainer.${id}.detail`)}
          />
        ))}
      </TkPanel>
    </>
  );
}
