/** The sender and the recipients of a file, as the company drive needs them. */
import { normalizeTransferId } from '../../../../contract/index.ts';
import { plainText } from '../plainText.ts';
import { profileStem } from '../vpn/profileText.ts';
import type { BootstrapSelection } from '../vpn/startupSelection.ts';
import { type DriveRecipient, decodeNameText, selfCommonname } from './recipients.ts';
import type { Selection } from './selection.ts';
import type { TransferPeer } from './transferHistory.ts';

/** The selected users, and the sender, who also needs access to the file. */
export function driveReceivers(
  { selectedUsers }: Selection,
  activeUsers: readonly DriveRecipient[],
  bootstrap: BootstrapSelection,
): { name: string; ip: string }[] {
  const ipOf = new Map(activeUsers.map(({ name, ip }) => [name, ip]));
  const ownId = normalizeTransferId(selfCommonname(bootstrap));
  const sender = activeUsers.find(({ commonname }) => normalizeTransferId(commonname) === ownId);
  const names = new Set([...selectedUsers, ...(sender ? [sender.name] : [])]);
  return [...names].map((name) => ({ name, ip: ipOf.get(name) ?? '' }));
}

/** The recipients in the format of the history. */
export function drivePeers(
  { selectedUsers, selectedGroups }: Selection,
  activeUsers: readonly DriveRecipient[],
): TransferPeer[] {
  const idOf = new Map(activeUsers.map(({ name, commonname }) => [name, commonname]));
  return [
    ...[...selectedUsers].map((name) => ({ name, id: idOf.get(name) ?? '' })),
    ...[...selectedGroups].map((name) => ({ name, id: `group:${name}` })),
  ];
}

export function resolveSenderUsername({ selectedProfile, selectedIdentity }: BootstrapSelection): string {
  const stems = [selectedProfile?.user, selectedProfile?.profile, selectedIdentity?.profile].map(profileStem);
  const { name, display_name: displayName, email } = selectedProfile ?? {};
  const isCorvane = plainText(selectedProfile?.profile_type).toLowerCase() === 'corvane';
  const names = isCorvane
    ? [...[name, displayName, email, selectedIdentity?.email].map(decodeNameText), ...stems]
    : [...stems, plainText(email) || plainText(selectedIdentity?.email), plainText(displayName)];
  return names.find(Boolean) ?? 'Unknown';
}
