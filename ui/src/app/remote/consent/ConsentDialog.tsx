import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ModalAbout } from '../../kit/dialog/ModalAbout.tsx';
import { ModalButton, ModalDialog } from '../../kit/dialog/ModalDialog.tsx';
import { ClockIcon, MonitorIcon, TerminalIcon, WarningIcon } from '../../kit/icons.ts';
import { classNames } from '../../kit/tones.ts';
import { useStore } from '../../store.ts';
import { sessionTypeOf } from '../remoteRequests.ts';
import { requesterName } from '../sessionTexts.ts';
import type { Consent } from './consent.ts';
import './consent.css';

/** From this number of seconds on, the countdown is highlighted. */
const LAST_SECONDS = 10;

const SCREEN_TEXTS = {
  kicker: 'widgets.content.rdp.consentTitle',
  title: 'widgets.content.rdp.consentHeadline',
  body: 'widgets.content.rdp.consentBodySuffix',
  note: 'widgets.content.rdp.consentNoteOneSession',
  decline: 'widgets.content.rdp.decline',
  allow: 'widgets.content.rdp.allow',
  busy: 'widgets.content.rdp.consentBusy',
  backdrop: 'widgets.content.rdp.consentBackdropLabel',
} as const;
const TERMINAL_TEXTS = {
  kicker: 'widgets.content.rdp.terminalConsentKicker',
  title: 'widgets.content.rdp.terminalConsentTitle',
  body: 'widgets.content.rdp.terminalConsentBodySuffix',
  note: 'widgets.content.rdp.terminalConsentNote',
  decline: 'widgets.content.rdp.terminalConsentDecline',
  allow: 'widgets.content.rdp.terminalConsentAllow',
  busy: 'widgets.content.rdp.terminalConsentBusy',
  backdrop: 'widgets.content.rdp.terminalConsentBackdropLabel',
} as const;

/** Asks whether somebody may view and control this computer, or run commands on it. */
export default function ConsentDialog({ consent }: { consent: Consent }) {
  const { t } = useTranslation();
  const { request, busy, error } = useStore(consent);
  if (!request) return null;
  const isTerminal = sessionTypeOf(request.session_type) === 'terminal';
  const texts = isTerminal ? TERMINAL_TEXTS : SCREEN_TEXTS;
  const decline = () => void consent.answer(false);
  return (
    <ModalDialog
      // Each request gets a new dialog, which takes the focus, so that a screen reader says who is asking.
      key={request.ts}
      opensByItself
      title={t(texts.title)}
      closeLabel={t(texts.backdrop)}
      busy={busy}
      onClose={decline}
      className="consent"
      actions={
        <>
          <ModalButton disabled={busy} onClick={decline}>
            {t(texts.decline)}
          </ModalButton>
          <ModalButton variant="primary" busy={busy} onClick={() => void consent.answer(true)}>
            {busy ? t(texts.busy) : t(texts.allow)}
          </ModalButton>
        </>
      }
    >
      <ModalAbout icon={isTerminal ? TerminalIcon : MonitorIcon} tone="amber" kicker={t(texts.kicker)}>
        <strong dir="auto">{requesterName(request) || t('widgets.content.rdp.anotherUser')}</strong> {t(texts.body)}
      </ModalAbout>
      <p className="settings-page__modal-copy">{t(texts.note)}</p>
      <Countdown consent={consent} />
      {!isTerminal && request.components_ok === false && (
        <p className="consent__warning" role="alert">
          <WarningIcon size={16} />
          <span>
            {t('widgets.content.rdp.componentsConsentWarning')} {String(request.components_error ?? '')}
          </span>
        </p>
      )}
      {error && (
        <p className="consent__warning consent__warning--error" role="alert">
          <WarningIcon size={16} />
          <span>{error}</span>
        </p>
      )}
    </ModalDialog>
  );
}

function Countdown({ consent }: { consent: Consent }) {
  const { t } = useTranslation();
  const [seconds, setSeconds] = useState(consent.secondsLeft);
  const isOver = seconds === 0;
  useEffect(() => {
    if (isOver) return;
    const timer = setInterval(() => setSeconds(consent.secondsLeft()), 1000);
    return () => clearInterval(timer);
  }, [consent, isOver]);
  return (
    <p
      className={classNames('consent__countdown', seconds <= LAST_SECONDS && 'consent__countdown--ending')}
      aria-live="off"
    >
      <ClockIcon size={14} />
      {t('widgets.content.rdp.consentCountdown', { seconds })}
    </p>
  );
}
