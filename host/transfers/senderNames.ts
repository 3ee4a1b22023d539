import { type BackendRecord, normalizeTransferId, parsePipePayload } from '../../contract/index.ts';
import { callBackend } from '../backend/callBackend.ts';
import { recordOf, textOf } from '../fields.ts';
import type { Services } from '../services.ts';

export const SENDER_NAMES_FRESH_MS = 5 * 60_000;
/** A request with a deadline this short would have the whole backend replaced, and the question with it. */
export const SENDER_LOOKUP_WAIT_MS = 3000;

type Names = ReadonlyMap<string, string>;

/** The names behind the device ids that questions about incoming files carry. */
export function createSenderNames({ backend }: Pick<Services, 'backend'>) {
  let fromGateway = { at: 0, names: new Map() as Names };
  let fromRoster: Names = new Map();

  async function resolveTransferSenderName(senderId: string): Promise<string> {
    const id = normalizeTransferId(senderId);
    if (!id) return '';
    const isFresh = Date.now() - fromGateway.at < SENDER_NAMES_FRESH_MS;
    if (!isFresh || !fromGateway.names.has(id)) {
      const names = await Promise.race([askGateway(), nothingAfter(SENDER_LOOKUP_WAIT_MS)]);
      if (names?.size) fromGateway = { at: Date.now(), names };
    }
    return fromGateway.names.get(id) ?? fromRoster.get(id) ?? '';
  }

  async function askGateway(): Promise<Names | null> {
    try {
      const { status, body } = await callBackend(backend, 'GET /get_vpn_active_users');
      return Number(status) < 400 ? namesFromActiveUsers(body) : null;
    } catch {
      return null;
    }
  }

  return {
    resolveTransferSenderName,
    /** The live roster as it was pushed. */
    rememberRosterNames(users: unknown): void {
      const roster = parsed(users);
      const list = Array.isArray(roster) ? roster : recordOf(roster)?.users;
      if (!Array.isArray(list)) return;
      fromRoster = namesOf(list.map((user) => [recordOf(user)?.username || recordOf(user)?.name, user]));
    },
  };
}

export const namesFromActiveUsers = (body: unknown): Names => namesOf(Object.entries(recordOf(parsed(body)) ?? {}));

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
