import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { systemClock } from '../../clock.ts';
import { MonitorIcon, TerminalIcon } from '../../kit/icons.ts';
import { TkButton } from '../../kit/tool/Buttons.tsx';
import { useStore } from '../../store.ts';
import { createSessionEnd } from './sessionEnd.ts';
import './indicator.css';

interface RdpHostIndicatorProps {
  sessionId: string;
  type: string;
  /** Who is controlling this computer; empty if it is unknown. */
  peer: string;
}

/** The banner that is shown while somebody is viewing or controlling this computer. */
export default function RdpHostIndicator({ sessionId, type, peer }: RdpHostIndicatorProps) {
  const { t } = useTranslation();
  const [end] = useState(() => createSessionEnd(sessionId, systemClock));
  const { ending, error } = useStore(end);
  useTransparentWindow();
  useBlockedEscape();

  const isTerminal = type === 'terminal';
  const Icon = isTerminal ? TerminalIcon : MonitorIcon;
  const title = isTerminal ? t('widgets.content.rdp.terminalActiveTitle') : t('widgets.content.rdp.activeTitle');
  const note = isTerminal
    ? t(peer ? 'widgets.content.rdp.hostIndicatorTerminalBy' : 'widgets.content.rdp.terminalActiveNote', { peer })
    : t(peer ? 'widgets.content.rdp.hostIndicatorScreenBy' : 'widgets.content.rdp.activeNote', { peer });
  return (
    <main className="host-indicator" role="alert">
      <div className="host-indicator__about" data-window-drag>
        <Icon className="host-indicator__icon" />
        <div>
          <h1 className="host-indicator__title">{title}</h1>
          <p className="host-indicator__note" title={note}>
            {note}
          </p>
          {error && (
            <p className="host-indicator__error" title={error}>
              {error}
            </p>
          )}
        </div>
      </div>
      <div className="host-indicator__foot" data-window-drag>
        <span className="host-indicator__live">{t('widgets.content.rdp.live')}</span>
        <TkButton variant="danger-solid" busy={ending} onClick={() => void end.press()}>
          {t(ending ? 'widgets.content.rdp.hostIndicatorEnding' : 'widgets.content.rdp.endSession')}
        </TkButton>
      </div>
    </main>
  );
}

function useTransparentWindow(): void {
  useEffect(() => {
    const { classList } = document.documentElement;
    classList.add('ov-transparent-window');
    return () => classList.remove('ov-transparent-window');
  }, []);
}

/** The banner must not be closed with the keyboard. */
function useBlockedEscape(): void {
  useEffect(() => {
    const stop = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    window.addEventListener('keydown', stop, true);
    return () => window.removeEventListener('keydown', stop, true);
  }, []);
}
