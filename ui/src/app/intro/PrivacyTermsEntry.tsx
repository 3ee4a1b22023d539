import { lazy, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { HandIcon } from '../kit/icons.ts';
import { LoadedPart } from '../kit/LoadedPart.tsx';
import { SettingsKitPill } from '../kit/settings/Controls.tsx';
import { SettingsKitRowButton } from '../kit/settings/Rows.tsx';
import './privacyTerms.css';

const PrivacyTermsSheet = lazy(async () => ({ default: (await import('./PrivacyTermsSheet.tsx')).PrivacyTermsSheet }));

/** Opens the privacy and terms sheet. The style matches the place where the button is shown. */
export function PrivacyTermsEntry({ style = 'footnote' }: { style?: 'footnote' | 'row' | 'settingsRow' }) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(false);
  const title = t('settings.privacyTerms.title');
  const open = () => setOpen(true);
  return (
    <>
      {style === 'footnote' && (
        <button type="button" className="ox-privacy-footnote" onClick={open}>
          {title}
        </button>
      )}
      {style === 'row' && <SettingsKitPill onClick={open}>{`${title}…`}</SettingsKitPill>}
      {style === 'settingsRow' && <SettingsKitRowButton icon={HandIcon} title={title} onClick={open} />}
      <LoadedPart when={isOpen}>
        <PrivacyTermsSheet onDone={() => setOpen(false)} />
      </LoadedPart>
    </>
  );
}
