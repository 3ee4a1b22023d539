import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { RdpPeer } from '../../../../../contract/endpoints/remoteSessions.ts';
import { KeyIcon, LinuxIcon, MonitorIcon, SearchIcon, StarIcon } from '../../kit/icons.ts';
import { UiDisc } from '../../kit/page/Marks.tsx';
import { classNames } from '../../kit/tones.ts';
import { TkButton, TkIconButton, TkTextButton } from '../../kit/tool/Buttons.tsx';
import { TkChips } from '../../kit/tool/Choices.tsx';
import { TkSpinner } from '../../kit/tool/Messages.tsx';
import { TkAvatar, TkRow, TkSectionLabel, TkStatus } from '../../kit/tool/Rows.tsx';
import { useStore } from '../../store.ts';
import { Diagnostics } from './Diagnostics.tsx';
import { filterRdpPeers, peerSupportsTerminal } from './peers.ts';
import { peerName, type RemoteDesktop } from './remoteDesktop.ts';

const LIST_ID = 'rdp-widget-device-list';

export function PeerList({ desktop }: { desktop: RemoteDesktop }) {
  const { t } = useTranslation();
  const { peers, loading, favourites } = useStore(desktop);
  const [query, setQuery] = useState('');
  const [tab, setTab] = useState<'all' | 'favourites'>('all');
  if (peers.length === 0) return loading ? <Searching /> : <NobodyThere desktop={desktop} />;

  const { offered, active, visible } = filterRdpPeers(peers, query, peerName);
  const isStarred = ({ device_id }: RdpPeer) => favourites.includes(device_id);
  const starred = visible.filter(isStarred);
  const others = tab === 'all' ? visible.filter((peer) => !isStarred(peer)) : [];
  const hasNoMatch = active && visible.length === 0;
  return (
    <>
      <div className="rdp-filter">
        {offered && (
          <label className="tk-search">
            <SearchIcon />
            <input
              type="search"
              autoComplete="off"
              spellCheck={false}
              placeholder={t('widgets.content.rdp.searchPlaceholder', { count: peers.length })}
              aria-label={t('widgets.content.rdp.filterLabel')}
              aria-controls={LIST_ID}
              value={query}
              onChange={({ target }) => setQuery(target.value)}
            />
          </label>
        )}
        <TkChips
          label={t('widgets.content.rdp.filterLabel')}
          value={tab}
          onChange={setTab}
          options={[
            { id: 'all', label: t('widgets.content.rdp.all'), count: visible.length },
            { id: 'favourites', label: t('widgets.content.rdp.favourites'), count: starred.length },
          ]}
        />
      </div>
      {hasNoMatch && (
        <TkStatus
          Icon={SearchIcon}
          title={t('widgets.content.rdp.filterNoMatch')}
          sub={t('widgets.content.rdp.filterNoMatchHint', { total: peers.length })}
        />
      )}
      <div id={LIST_ID} className="rdp-peers">
        <Group title={t('widgets.content.rdp.favourites')} peers={starred} desktop={desktop} />
        <Group title={t('widgets.content.rdp.online')} peers={others} desktop={desktop} />
        {tab === 'favourites' && starred.length === 0 && !hasNoMatch && (
          <TkStatus Icon={StarIcon} title={t('widgets.content.rdp.noFavourites')} />
        )}
      </div>
    </>
  );
}

function Searching() {
  const { t } = useTranslation();
  return (
    <div className="tk-empty" role="status">
      <TkSpinner size={18} />
      {t('widgets.content.rdp.loading')}
    </div>
  );
}

function NobodyThere({ desktop }: { desktop: RemoteDesktop }) {
  const { t } = useTranslation();
  const hasDetails = useStore(desktop, ({ diagnostics }) => diagnostics !== null);
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <div className="tk-empty">
        <UiDisc icon={MonitorIcon} tone="soft" size={52} glows={false} />
        <strong>{t('widgets.content.rdp.noDevicesTitle')}</strong>
        <p>{t('widgets.content.rdp.emptyState')}</p>
      </div>
      {hasDetails && (
        <TkTextButton
          tone="muted"
          className="rdp-details-button"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          {t(isOpen ? 'widgets.content.rdp.hideDetails' : 'widgets.content.rdp.showDetails')}
        </TkTextButton>
      )}
      {isOpen && <Diagnostics desktop={desktop} />}
    </>
  );
}

function Group({ title, peers, desktop }: { title: string; peers: RdpPeer[]; desktop: RemoteDesktop }) {
  if (peers.length === 0) return null;
  return (
    <>
      <TkSectionLabel action={<span>{peers.length}</span>}>{title}</TkSectionLabel>
      {peers.map((peer) => (
        <RdpPeerRow key={peer.device_id} peer={peer} desktop={desktop} />
      ))}
    </>
  );
}

function RdpPeerRow({ peer, desktop }: { peer: RdpPeer; desktop: RemoteDesktop }) {
  const { t } = useTranslation();
  const { favourites, sessionId, livePeer, pendingPeer, requestType } = useStore(desktop);
  const { device_id: id, email } = peer;
  const name = peerName(peer);
  const platform = platformOf(peer);
  const isStarred = favourites.includes(id);
  const refusal = desktop.refusal(peer);
  const isLive = sessionId !== '' && livePeer === id;
  const isConcerned = isLive || pendingPeer === id;
  const isFree = !pendingPeer && !sessionId && !refusal;
  const about = [email && email !== name && email, platform && t(`widgets.content.rdp.platform_${platform}`)];
  return (
    <TkRow
      as="div"
      className={classNames('tk-row--card', isLive && 'rdp-peer--live')}
      leading={<TkAvatar Icon={platform === 'linux' ? LinuxIcon : MonitorIcon} />}
      title={<span title={name}>{name}</span>}
      sub={about.filter(Boolean).join(' · ') || t('widgets.content.rdp.online')}
      trailing={
        <>
          <TkIconButton
            icon={StarIcon}
            className={classNames(isStarred && 'rdp-peer__star--on')}
            aria-pressed={isStarred}
            label={t(isStarred ? 'widgets.content.rdp.unfavourite' : 'widgets.content.rdp.favourite', { name })}
            onClick={() => desktop.toggleFavourite(id)}
          />
          {!isConcerned && (
            <TkIconButton
              icon={KeyIcon}
              label={t('widgets.content.rdp.accessCodeRowTitle', { name })}
              disabled={!isFree}
              onClick={() => desktop.openCode(peer)}
            />
          )}
          <PeerAction peer={peer} desktop={desktop} refusal={refusal} isFree={isFree} />
        </>
      }
    >
      {requestType === 'terminal' && !peerSupportsTerminal(peer) && (
        <span className="tk-row__sub">{t('widgets.content.rdp.terminalUnsupportedPeer')}</span>
      )}
    </TkRow>
  );
}

interface PeerActionProps {
  peer: RdpPeer;
  desktop: RemoteDesktop;
  refusal: string;
  isFree: boolean;
}

function PeerAction({ peer, desktop, refusal, isFree }: PeerActionProps) {
  const { t } = useTranslation();
  const { sessionId, livePeer, pendingPeer, closing } = useStore(desktop);
  if (sessionId && livePeer === peer.device_id) {
    return (
      <>
        <span className="rdp-peer__live">{t('widgets.content.rdp.live')}</span>
        <TkButton busy={closing} onClick={() => void desktop.endSession()}>
          {t('widgets.content.rdp.end')}
        </TkButton>
      </>
    );
  }
  if (pendingPeer === peer.device_id) {
    return (
      <>
        <span className="rdp-peer__waiting">
          <TkSpinner size={12} />
          {t('widgets.content.rdp.waitingBtn')}
        </span>
        <TkButton busy={closing} onClick={() => void desktop.cancel()}>
          {t('widgets.content.rdp.cancelRequest')}
        </TkButton>
      </>
    );
  }
  return (
    <TkButton variant="primary" disabled={!isFree} title={refusal} onClick={() => void desktop.request(peer)}>
      {t('widgets.content.rdp.request')}
    </TkButton>
  );
}

function platformOf({ platform }: RdpPeer): 'windows' | 'linux' | 'macos' | undefined {
  const name = platform?.trim().toLowerCase();
  return (['windows', 'linux', 'macos'] as const).find((known) => known === name);
}
