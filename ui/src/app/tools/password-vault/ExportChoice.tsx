import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TextKey } from '../../i18n.ts';
import { ExportIcon, FileTextIcon } from '../../kit/icons.ts';
import { TkButton } from '../../kit/tool/Buttons.tsx';
import { TkHeader, TkTool } from '../../kit/tool/Frame.tsx';
import { TkNotice, TkSpinner } from '../../kit/tool/Messages.tsx';
import { TkAvatar, TkRow } from '../../kit/tool/Rows.tsx';
import type { VaultCsvLayout } from './passwordCsv.ts';

const CHOICES: { layout: VaultCsvLayout; title: TextKey; copy: TextKey }[] = [
  {
    layout: 'bitwarden',
    title: 'widgets.content.passwordVault.exportBitwardenTitle',
    copy: 'widgets.content.passwordVault.exportBitwardenDesc',
  },
  {
    layout: 'browser',
    title: 'widgets.content.passwordVault.exportBrowserTitle',
    copy: 'widgets.content.passwordVault.exportBrowserDesc',
  },
];

interface ExportChoiceProps {
  /** Returns an error message, or an empty text. The user can leave while the passwords are being decrypted. */
  onExport: (layout: VaultCsvLayout, isCancelled: () => boolean) => Promise<string>;
  onClose: () => void;
}

export function ExportChoice({ onExport, onClose }: ExportChoiceProps) {
  const { t } = useTranslation();
  const [message, setMessage] = useState('');
  const [busyWith, setBusyWith] = useState<VaultCsvLayout | null>(null);
  const isCancelled = useRef(false);
  // The user may also open another page instead of closing this view.
  useEffect(
    () => () => {
      isCancelled.current = true;
    },
    [],
  );
  const save = async (layout: VaultCsvLayout) => {
    setBusyWith(layout);
    setMessage('');
    setMessage(await onExport(layout, () => isCancelled.current));
    setBusyWith(null);
  };
  return (
    <TkTool
      header={
        <TkHeader
          Icon={ExportIcon}
          title={t('widgets.content.passwordVault.exportTitle')}
          subtitle={t('widgets.content.passwordVault.exportBrand')}
          onBack={onClose}
          backLabel={t('widgets.content.passwordVault.backToList')}
        />
      }
      footer={
        <>
          <span className="tk-footer-copy">{t('widgets.content.passwordVault.exportWarning')}</span>
          <div className="tk-footer-actions">
            <TkButton onClick={onClose}>{t('common.close')}</TkButton>
          </div>
        </>
      }
    >
      <TkNotice onClose={() => setMessage('')}>{message}</TkNotice>
      {CHOICES.map(({ layout, title, copy }) => (
        <TkRow
          key={layout}
          className="tk-row--card"
          leading={<TkAvatar Icon={FileTextIcon} />}
          title={t(title)}
          sub={t(copy)}
          trailing={busyWith === layout && <TkSpinner />}
          disabled={busyWith !== null}
          onClick={() => void save(layout)}
        />
      ))}
    </TkTool>
  );
}
