import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { systemClock } from '../../clock.ts';
import { InfoIcon, MonitorIcon, RefreshIcon, TerminalIcon } from '../../kit/icons.ts';
import { useWideLayout } from '../../kit/media.ts';
import { TkButton, TkHeaderButton } from '../../kit/tool/Buttons.tsx';
import { TkHeader, TkTool } from '../../kit/tool/Frame.tsx';
import { TkNotice } from '../../kit/tool/Messages.tsx';
import { TkStatus } from '../../kit/tool/Rows.tsx';
import type { ToolScreenProps } from '../../kit/tool/ToolContext.ts';
import { endAll, useStore } from '../../store.ts';
import { labelled } from '../../typography.ts';
import { AccessCodeDialog } from './AccessCodeDialog.tsx';
import { PeerList } from './PeerList.tsx';
import { openRemoteDesktop, peerName, type RemoteDesktop } from './remoteDesktop.ts';
import type { RemoteDesktopState } from './remoteDesktopState.ts';
import { SessionTypes } from './SessionTypes.tsx';
import { SharingControls } from './SharingControls.tsx';
import { createSharingSettings } from './sharingSettings.ts';
import './rdp.css';

/** Lists the computers of the company, and requests remote sessions with them. */
export default function RemoteDesktopWidget({ onBack }: ToolScreenProps) {
  const { t } = useTranslation();
  const [desktop] = useState(() => openRemoteDesktop(systemClock));
  const [sharing] = useState(() => createSharingSettings(desktop, systemClock));
  useEffect(() => {
    const closed = new AbortController();
    void sharing.follow(closed.signal);
    return endAll([desktop.start(), () => closed.abort()]);
  }, [desktop, sharing]);
  const state = useStore(desktop);
  const isWide = useWideLayout();
  const choices = (
    <>
      <SessionTypes desktop={desktop} />
      <SharingControls sharing={sharing} showsQuality={state.requestType === 'screen'} />
    </>
  );

  return (
    <TkTool
      className="rdp"
      header={
        <TkHeader
          onBack={onBack}
          actions={
            <TkHeaderButton
              variant="outline"
              icon={RefreshIcon}
              label={t('widgets.content.rdp.refreshAriaLabel')}
              disabled={state.loading}
              onClick={desktop.refresh}
            />
          }
        />
      }
      toolbar={isWide && choices}
      footer={<FooterLine {...state} />}
    >
      {/* In a narrow window, the choices scroll away with the list. */}
      {!isWide && choices}
      <Notices desktop={desktop} />
      <PeerList desktop={desktop} />
      {state.codePeer && <AccessCodeDialog key={state.codeError} desktop={desktop} peer={state.codePeer} />}
    </TkTool>
  );
}

const livePeerOf = ({ peers, livePeer }: RemoteDesktopState) => peers.find(({ device_id }) => device_id === livePeer);

/** The texts for a session with a computer that is not in the list, by the role of this computer. */
const SESSION_TEXTS = {
  host: {
    screen: { title: 'widgets.content.rdp.activeTitle', note: 'widgets.content.rdp.activeNote' },
    terminal: { title: 'widgets.content.rdp.terminalActiveTitle', note: 'widgets.content.rdp.terminalActiveNote' },
  },
  viewer: {
    screen: { title: 'widgets.content.rdp.sessionActive', note: null },
    terminal: { title: 'widgets.content.rdp.terminalSessionActive', note: null },
  },
} as const;
const sessionTexts = ({ isViewer, sessionType }: RemoteDesktopState) =>
  SESSION_TEXTS[isViewer ? 'viewer' : 'host'][sessionType];

/** Shows problems and messages, and a session with a computer that is not in the list. */
function Notices({ desktop }: { desktop: RemoteDesktop }) {
  const { t } = useTranslation();
  const state = useStore(desktop);
  const { components, policyBlocked, error, brokerError, note, sessionId, sessionType, closing } = state;
  const texts = sessionTexts(state);
  return (
    <>
      {components && !components.ok && (
        <TkNotice>
          <strong>{t('widgets.content.rdp.componentsTitle')}</strong> {components.error}{' '}
          {components.missing.length > 0 &&
            `${labelled(t('widgets.content.rdp.componentsMissing'), components.missing.join(', '))}. `}
          {t('widgets.content.rdp.componentsNote')}
        </TkNotice>
      )}
      {policyBlocked && (
        <TkNotice tone="info">
          <strong>{t('widgets.content.rdp.policyBlockedTitle')}</strong> {t('widgets.content.rdp.policyBlockedBody')}
        </TkNotice>
      )}
      {error ? (
        <TkNotice onClose={desktop.dismissError}>{error}</TkNotice>
      ) : brokerError ? (
        <TkNotice onClose={() => desktop.dismiss('brokerError')}>{brokerError}</TkNotice>
      ) : (
        <TkNotice tone="info" onClose={() => desktop.dismiss('note')}>
          {note}
        </TkNotice>
      )}
      {sessionId && !livePeerOf(state) && (
        <TkStatus
          tone="ok"
          highlighted
          Icon={sessionType === 'terminal' ? TerminalIcon : MonitorIcon}
          title={t(texts.title)}
          sub={texts.note && t(texts.note)}
          action={
            <TkButton variant="danger" busy={closing} onClick={() => void desktop.endSession()}>
              {t('widgets.content.rdp.endSession')}
            </TkButton>
          }
        />
      )}
    </>
  );
}

function FooterLine(state: RemoteDesktopState) {
  const { t } = useTranslation();
  const { sessionId, sessionType, status, connectingNote } = state;
  const peer = livePeerOf(state);
  let text = status || connectingNote || t('widgets.content.rdp.everySessionAccept');
  if (sessionId && peer) {
    const type = t(`widgets.content.rdp.sessionType_${sessionType}`);
    text = t('widgets.content.rdp.liveWith', { name: peerName(peer), type });
  } else if (sessionId) text = t(sessionTexts(state).title);
  return (
    <span className="tk-footer-note" role="status">
      <InfoIcon /> {text}
    </span>
  );
}
