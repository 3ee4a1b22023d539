import { type BackendRecord, normalizeTransferId, parsePipePayload } from '../../contract/index.ts';
import { callBackend } from '../backend/callBackend.ts';
import { endpointFailed } from '../backend/endpointFailed.ts';
import { recordOf, textOf } from '../fields.ts';
import type { Services } from '../services.ts';

const SENDER_NAMES_FRESH_MS = 5 * 60_000;
/** The request itself has no such time limit: if it timed out, the backend would be replaced and the question lost. */
const SENDER_LOOKUP_WAIT_MS = 3000;

type Names = ReadonlyMap<string, string>;

/** Finds the names of senders by the device ids in questions about incoming files. */
export function createSenderNames({ backend }: Pick<Services, 'backend'>) {
  let senderNamesFromGateway = { at: 0, byId: new Map() as Names };
  let senderNamesFromRoster: Names = new Map();

  async function resolveTransferSenderName(senderId: string): Promise<string> {
    const id = normalizeTransferId(senderId);
    if (!id) return '';
    // After the clock was set back, the names seem to come from the future.
    const isFresh = Math.abs(Date.now() - senderNamesFromGateway.at) < SENDER_NAMES_FRESH_MS;
    if (!isFresh || !senderNamesFromGateway.byId.has(id)) {
      const names = await Promise.race([askGateway(), nothingAfter(SENDER_LOOKUP_WAIT_MS)]);
      if (names?.size) senderNamesFromGateway = { at: Date.now(), byId: names };
    }
    return senderNamesFromGateway.byId.get(id) ?? senderNamesFromRoster.get(id) ?? '';
  }

  async function askGateway(): Promise<Names | null> {
    try {
      const answer = await callBackend(backend, 'GET /get_vpn_active_users');
      return endpointFailed(answer) ? null : namesFromActiveUsers(answer.body);
    } catch {
      return null;
    }
  }

  return {
    resolveTransferSenderName,
    /** Takes the list of colleagues as it was pushed. */
    rememberRosterNames(users: unknown): void {
      const roster = parsed(users);
      const list = Array.isArray(roster) ? roster : recordOf(roster)?.users;
      if (!Array.isArray(list)) return;
      senderNamesFromRoster = namesOf(list.map((user) => [recordOf(user)?.username || recordOf(user)?.name, user]));
    },
  };
}

const namesFromActiveUsers = (body: unknown): Names => namesOf(Object.entries(recordOf(parsed(body)) ?? {}));

const parsed = (value: unknown): unknown => (typeof value === 'string' ? parsePipePayload(value) : value);

function namesOf(users: [name: unknown, user: unknown][]): Names {
  const named = users.map(([name, user]): [string, string] => {
    const { commonname, cn }: BackendRecord = recordOf(user) ?? {};
    return [normalizeTransferId(textOf(commonname || cn)), textOf(name).trim()];
  });
  return new Map(named.filter(([id, name]) => id && name));
}

const nothingAfter = (milliseconds: number): Promise<null> =>
  new Promise((resolve) => setTimeout(resolve, milliseconds, null).unref());
