import type { ZivraAccessState, ZivraConnection, ZivraModel } from '../../../contract/index.ts';
import { recordOf, textOf } from '../../fields.ts';

/** The assistant's policy from the company's server. The token never leaves the host. */
export interface ZivraPolicy {
  token: string;
  server: string;
  connections: ZivraConnection[];
  defaultConnectionId: string;
  defaultModelId: string;
  version: string;
  blocked: ZivraBlock;
}

/** Why the assistant is available but takes no questions. */
export type ZivraBlock = ZivraAccessState['blocked'];

export const readZivraPolicy = (message: Record<string, unknown>): ZivraPolicy => ({
  token: textOf(message.token),
  server: textOf(message.server),
  connections: readAll(message.connections, (connection) => ({
    ...readModel(connection),
    models: readAll(connection.models, readModel),
  })),
  defaultConnectionId: textOf(message.default_connection_id),
  defaultModelId: textOf(message.default_model_id),
  version: textOf(message.zivra_version),
  blocked: zivraBlockFrom(message.blocked),
});

const readModel = ({ id, label }: Record<string, unknown>): ZivraModel => ({ id: textOf(id), label: textOf(label) });

const readAll = <T>(list: unknown, read: (record: Record<string, unknown>) => T): T[] =>
  Array.isArray(list) ? list.map((item) => read(recordOf(item) ?? {})) : [];

export const zivraPolicyUsable = ({ token, server, connections }: ZivraPolicy): boolean =>
  Boolean(token && server) && connections.some(({ models }) => models.length > 0);

export function zivraBlockFrom(value: unknown): ZivraBlock {
  const { code, resets_at: resetsAt } = recordOf(value) ?? {};
  return code ? { code: textOf(code), resetsAt: textOf(resetsAt) } : null;
}

/** Without a valid end, a block applies until the server lifts it. */
export const zivraBlockNow = (block: ZivraBlock, now: number): ZivraBlock =>
  block && Date.parse(block.resetsAt) <= now ? null : block;
