import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ExternalLink } from '../../../../contract/index.ts';
import { openExternalLink } from '../externalLinks.ts';
import { ModalButton, ModalDialog } from '../kit/dialog/ModalDialog.tsx';
import { ExternalIcon } from '../kit/icons.ts';
import { shownError } from '../shownError.ts';
import { LEGAL_LINKS } from './introTexts.ts';
import './points.css';
import './privacyTerms.css';

const POINTS = [
  'settings.privacyTerms.points.enrol',
  'settings.privacyTerms.points.connected',
  'settings.privacyTerms.points.consent',
  'settings.privacyTerms.points.updates',
] as const;

/** Does not scroll to the button, because the sheet is read from the top. */
const takeFocus = (button: HTMLElement | null) => button?.focus({ preventScroll: true });

export function PrivacyTermsSheet({ onDone }: { onDone: () => void }) {
  const { t } = useTranslation();
  const [error, setError] = useState('');
  const open = (link: ExternalLink) => {
    setError('');
    openExternalLink(link).catch((reason) => setError(shownError(reason, t('settings.errors.externalLinkFailed'))));
  };
  return (
    <ModalDialog
      title={t('settings.privacyTerms.title')}
      titleId="ox-privacy-title"
      layerClassName="ox-privacy-layer"
      className="ox-privacy-sheet"
      closeLabel={t('common.close')}
      onClose={onDone}
      actions={
        <ModalButton ref={takeFocus} variant="primary" onClick={onDone}>
          {t('settings.privacyTerms.done')}
        </ModalButton>
      }
    >
      <p className="ox-privacy-sheet__kicker">Orvex Client</p>
      <p className="ox-privacy-sheet__intro">{t('settings.privacyTerms.intro')}</p>
      <ul className="intro-points ox-privacy-sheet__points">
        {POINTS.map((point) => (
          <li key={point}>{t(point)}</li>
        ))}
      </ul>
      <div className="ox-privacy-sheet__links">
        {LEGAL_LINKS.map(({ link, label }) => (
          <button key={link} type="button" className="ox-legal-link" onClick={() => open(link)}>
            {t(label)}
            <ExternalIcon size={14} />
          </button>
        ))}
      </div>
      {error && (
        <p className="ox-privacy-sheet__error" role="alert">
          {error}
        </p>
      )}
    </ModalDialog>
  );
}
