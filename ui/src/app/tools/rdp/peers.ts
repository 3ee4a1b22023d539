import type { RdpPeer } from '../../../../../contract/endpoints/remoteSessions.ts';
import { matchesSearch } from '../../kit/search.ts';
import { type KeyValueStorage, localStore, readJson } from '../../storage.ts';

const SEARCH_FROM = 2;
const FAVOURITES_KEY = 'vxr.rdp.favourites';

/** Older clients do not report their session types, but may support terminals. */
export const peerSupportsTerminal = ({ session_types: types }: RdpPeer): boolean =>
  !Array.isArray(types) || types.map(String).includes('terminal');

interface PeerFilter {
  /** Whether there are enough computers to offer a search. */
  offered: boolean;
  active: boolean;
  visible: RdpPeer[];
}

export function filterRdpPeers(peers: RdpPeer[], query: string, nameOf: (peer: RdpPeer) => string): PeerFilter {
  const offered = peers.length >= SEARCH_FROM;
  // A query without letters or digits matches everything.
  const active = offered && !matchesSearch('', query);
  if (!active) return { offered, active, visible: peers };
  const visible = peers.filter((peer) =>
    [nameOf(peer), peer.email, peer.device_id, peer.platform].some((text) => matchesSearch(text ?? '', query)),
  );
  return { offered, active, visible };
}

export function readRdpFavourites(storage: KeyValueStorage = localStore): string[] {
  const stored = readJson(storage, FAVOURITES_KEY);
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [];
}

/** Adds the computer to the favourites or removes it. Another window may have changed the stored list meanwhile. */
export function setRdpFavourite(deviceId: string, isFavourite: boolean, storage = localStore): string[] {
  const others = readRdpFavourites(storage).filter((id) => id !== deviceId);
  const next = isFavourite ? [...others, deviceId] : others;
  storage.write(FAVOURITES_KEY, JSON.stringify(next));
  return next;
}
