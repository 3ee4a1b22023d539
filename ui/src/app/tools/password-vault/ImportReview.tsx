import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { CheckIcon, ImportIcon } from '../../kit/icons.ts';
import { TkButton } from '../../kit/tool/Buttons.tsx';
import { TkHeader, TkTool } from '../../kit/tool/Frame.tsx';
import { TkNotice } from '../../kit/tool/Messages.tsx';
import { TkAvatar, TkRow } from '../../kit/tool/Rows.tsx';
import { counted } from '../counted.ts';
import { type ImportedEntry, type PasswordImport, passwordCsvFormatLabel } from './passwordCsv.ts';
import { vaultDisplayUrl, vaultDisplayUser, vaultEntryLetter } from './vaultEntry.ts';

interface ImportReviewProps {
  review: PasswordImport;
  /** Answers what went wrong, in words; empty when nothing did. It may find that the user thought better of it. */
  onImport: (entries: ImportedEntry[], isDropped: () => boolean) => Promise<string>;
  onClose: () => void;
}

/** What a file holds, before any of it is stored. */
export function ImportReview({ review: { format, entries, refused }, onImport, onClose }: ImportReviewProps) {
  const { t } = useTranslation();
  const [message, setMessage] = useState('');
  const [isBusy, setBusy] = useState(false);
  const isDropped = useRef(false);
  const drop = () => {
    isDropped.current = true;
    onClose();
  };
  const save = async () => {
    setBusy(true);
    setMessage('');
    setMessage(await onImport(entries, () => isDropped.current));
    setBusy(false);
  };
  return (
    <TkTool
      header={
        <TkHeader
          Icon={ImportIcon}
          title={passwordCsvFormatLabel(t, format)}
          subtitle={t('widgets.content.passwordVault.importBrand')}
          onBack={drop}
          backLabel={t('widgets.content.passwordVault.backToList')}
        />
      }
      footer={
        <>
          <span className="tk-footer-copy">
            {t('widgets.content.passwordVault.passwordsFound', counted(entries.length))}
          </span>
          <div className="tk-footer-actions">
            <TkButton onClick={drop}>{t('common.cancel')}</TkButton>
            <TkButton variant="primary" busy={isBusy} onClick={() => void save()}>
              {t('widgets.content.passwordVault.import')}
            </TkButton>
          </div>
        </>
      }
    >
      <TkNotice>{message}</TkNotice>
      {refused > 0 && (
        <TkNotice tone="warning">{t('widgets.content.passwordVault.notImported', { number: refused })}</TkNotice>
      )}
      {entries.map((entry) => {
        const name = vaultDisplayUrl(t, entry);
        return (
          <TkRow
            key={entry.id}
            className="tk-row--card vault-row"
            leading={<TkAvatar letter={vaultEntryLetter(name)} />}
            title={name}
            sub={vaultDisplayUser(t, entry)}
            trailing={<CheckIcon size={16} />}
          />
        );
      })}
    </TkTool>
  );
}
