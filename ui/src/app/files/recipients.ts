/** Reads the backend's lists of users who can receive files, and finds a name for each of them. */
import { normalizeTransferId, parsePipePayload } from '../../../../contract/index.ts';
import { isTrueText, plainText } from '../plainText.ts';
import { asRecord } from '../requests.ts';
import type { BootstrapSelection } from '../vpn/startupSelection.ts';

/** A user who can receive files on the company drive, from the gateway's list. The names are unique. */
export interface DriveRecipient {
  name: string;
  commonname: string;
  group: string;
  ip: string;
}

/** A user who can receive files directly, from the list of the transfer listener. */
export interface DirectRecipient {
  /** Unique, because equal names are numbered. */
  name: string;
  hasNamesake?: boolean;
  /** The name in the listener's list; empty if that only contains the device. */
  displayName: string;
  commonname: string;
  email: string;
  localIp: string;
  /** The user belongs to another company. */
  external: boolean;
  isDirectOnline: boolean;
}

export interface RecipientGroup {
  name: string;
  count: number;
}

/** Ignores letter case and accents, and sorts numbers by their value. */
export const compareRecipientNames = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true }).compare;

const NO_ID = ['unknown', 'none', 'null', 'undefined'];

function recipientCommonname(entry: Record<string, unknown>): string {
  const { commonname, common_name, device_id, deviceId, DeviceID } = entry;
  const ids = [commonname, common_name, device_id, deviceId, DeviceID].map(plainText);
  return ids.find((id) => id && !NO_ID.includes(id.toLowerCase())) ?? '';
}

/** Some names are encoded like in a web address. */
export function decodeNameText(value: unknown): string {
  const text = plainText(value);
  try {
    return decodeURIComponent(text.replaceAll('+', ' ')).normalize('NFC');
  } catch {
    return text.normalize('NFC');
  }
}

const firstName = (values: unknown[]): string => values.map(decodeNameText).find(Boolean) ?? '';

/** All users who are connected to the gateway, including this device. */
export function parseActiveUsersReply(reply: unknown): DriveRecipient[] {
  return Object.entries(asRecord(reply) ?? {}).flatMap(([key, value]) => {
    const entry = asRecord(value) ?? {};
    const commonname = recipientCommonname(entry);
    const name = firstName([key, entry.username, entry.user, entry.name, commonname]);
    return commonname && name ? [{ name, commonname, group: plainText(entry.group), ip: plainText(entry.ip) }] : [];
  });
}

/** The listener's roster is a list, or a record with names as keys. It may also be a text, possibly with a prefix. */
export function parseLiveQkdUsers(users: unknown): DirectRecipient[] {
  const roster = typeof users === 'string' ? parsePipePayload(users.replace(/^[^[{]*/, '')) : users;
  const list = asRecord(roster)?.users ?? roster;
  const entries = Array.isArray(list)
    ? list.map((entry) => ['', entry] as const)
    : Object.entries(asRecord(list) ?? {});
  // If a device is listed twice, the last entry counts.
  const byId = new Map<string, DirectRecipient>();
  for (const [key, value] of entries) {
    const entry = asRecord(value) ?? {};
    const commonname = recipientCommonname(entry);
    const displayName = firstName([key, entry.username, entry.user, entry.name, entry.email, entry.profile]);
    if (!commonname) continue;
    byId.set(normalizeTransferId(commonname), {
      name: displayName || decodeNameText(commonname),
      displayName,
      commonname,
      email: plainText(entry.email),
      localIp: plainText(entry.local_ip) || plainText(entry.ip),
      external: isTrueText(entry.external),
      isDirectOnline: isTrueText(entry.connected),
    });
  }
  return [...byId.values()];
}

/** All users except for this device. If the listener has no name for a user, the gateway's name is used. */
export function listDirectRecipients(
  live: readonly DirectRecipient[],
  activeUsers: readonly DriveRecipient[],
  ownId: string,
): DirectRecipient[] {
  const namesAtGateway = new Map(activeUsers.map(({ commonname, name }) => [normalizeTransferId(commonname), name]));
  const named = live.flatMap((user) => {
    const id = normalizeTransferId(user.commonname);
    if (id === ownId) return [];
    const isNamed = normalizeTransferId(user.name) !== id;
    return [isNamed ? user : { ...user, name: namesAtGateway.get(id) ?? user.name }];
  });
  const online = (user: DirectRecipient) => Number(user.isDirectOnline);
  return numberDuplicateNames(named.sort((a, b) => online(b) - online(a) || compareRecipientNames(a.name, b.name)));
}

function numberDuplicateNames(users: DirectRecipient[]): DirectRecipient[] {
  const keyOf = ({ name }: DirectRecipient) => name.toLowerCase();
  const counts = new Map<string, number>();
  for (const user of users) counts.set(keyOf(user), (counts.get(keyOf(user)) ?? 0) + 1);
  const seen = new Map<string, number>();
  return users.map((user) => {
    if (counts.get(keyOf(user)) === 1) return user;
    const number = (seen.get(keyOf(user)) ?? 0) + 1;
    seen.set(keyOf(user), number);
    return { ...user, name: `${user.name} (${number})`, hasNamesake: true };
  });
}

export function groupDriveUsers(users: readonly DriveRecipient[]): RecipientGroup[] {
  const counts = new Map<string, number>();
  for (const { group } of users) if (group) counts.set(group, (counts.get(group) ?? 0) + 1);
  return [...counts].map(([name, count]) => ({ name, count }));
}

/** Finds the user's name by a device or a name; empty if neither list contains it. */
export function lookupRecipientName(
  identifier: string,
  directUsers: readonly DirectRecipient[],
  activeUsers: readonly DriveRecipient[],
): string {
  const id = normalizeTransferId(identifier);
  if (!id) return '';
  const is = (...texts: string[]) => texts.some((text) => normalizeTransferId(text) === id);
  const direct = directUsers.find((user) => is(user.commonname, user.displayName, user.name));
  return direct?.displayName || activeUsers.find((user) => is(user.commonname, user.name))?.name || '';
}

/** The common name of this device, by which colleagues' devices know it. */
export const selfCommonname = ({ selectedProfile, selectedIdentity }: BootstrapSelection): string =>
  plainText(selectedProfile?.commonname) || plainText(selectedIdentity?.commonname);
