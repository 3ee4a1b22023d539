import { useTranslation } from 'react-i18next';
import { TkTiles } from '../../kit/tool/Choices.tsx';
import { SESSION_TYPES } from '../../remote/remoteRequests.ts';
import { useStore } from '../../store.ts';
import { peerSupportsTerminal } from './peers.ts';
import type { RemoteDesktop } from './remoteDesktop.ts';

/** The choice between the screen of the other computer and a command line on it. */
export function SessionTypes({ desktop }: { desktop: RemoteDesktop }) {
  const { t } = useTranslation();
  const { peers, requestType, pendingPeer, terminalPolicyBlocked } = useStore(desktop);
  const isUnsupported = peers.length > 0 && !peers.some(peerSupportsTerminal);
  const hindrance = terminalPolicyBlocked
    ? t('widgets.content.rdp.terminalPolicyBlockedBody')
    : isUnsupported && t('widgets.content.rdp.terminalUnsupportedNone');
  return (
    <TkTiles
      label={t('widgets.content.rdp.sessionTypeLabel')}
      value={requestType}
      onChange={desktop.chooseType}
      options={SESSION_TYPES.map((id) => {
        const why = id === 'terminal' && hindrance;
        return {
          id,
          label: t(`widgets.content.rdp.sessionType_${id}`),
          sub: why || t(`widgets.content.rdp.sessionTypeDetail_${id}`),
          disabled: Boolean(why || pendingPeer),
        };
      })}
    />
  );
}
