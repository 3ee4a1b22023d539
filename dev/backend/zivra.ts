/*
 * Plays two parts for the assistant: the host, which pushes the policy to the pages and runs
 * capabilities, and the company's server, which answers questions as a stream of events. Settings
 * lie in the store, while the token, the state of the link and a pending fault lie in the running
 * state. The pushed policy carries the token that a question must then present. A question passes
 * the checks of path, token, access and model before its events are chosen and streamed.
 */
import type { JobOutcome } from '../../contract/endpoints/protectionService.ts';
import type { ZivraCalls } from '../../contract/endpoints/zivra.ts';
import type { ZivraEvent, ZivraMessage } from '../../contract/index.ts';
import { delay } from '../../ui/src/app/clock.ts';
import type { Routes, Scene } from './feature.ts';
import { routes as scans } from './pcScan.ts';
import { routes as protection } from './protectionRules.ts';
import { Refusal, type World } from './world.ts';
import { answerTo } from './zivraAnswers.ts';

/**
 * The order counts: the first connection and its first model are pushed as the defaults, here
 * northwind and swift.
 */
const CONNECTIONS = [
  {
    id: 'northwind',
    label: 'Northwind AI',
    models: [
      { id: 'swift', label: 'Swift' },
      { id: 'thorough', label: 'Thorough' },
    ],
  },
  { id: 'in-house', label: 'Acme, in-house', models: [{ id: 'acme-1', label: 'Acme One' }] },
];
const ANSWERS_AFTER_MS = 700;

/** The company's settings for the assistant. */
export const stored = () => ({
  enabled: true,
  connections: CONNECTIONS,
  blocked: null as { code: string; resets_at?: string } | null,
});

export const running = () => ({
  token: 'zivra-1',
  /** Whether the company's server can be reached. */
  reachable: true,
  /** What goes wrong with the next question. */
  fault: null as Fault | null,
});

/** The server's error code, or one of two special cases: the token has expired, or the answer breaks off. */
type Fault = 'break' | 'expired' | (string & {});

export const scenes = {
  /** The company has no assistant. */
  unassisted: { store: () => ({ zivra: { ...stored(), enabled: false } }) },
  /** The monthly allowance of the assistant has been used up. */
  allowanceSpent: { store: () => ({ zivra: { ...stored(), blocked: { code: 'token_budget_exceeded' } } }) },
} satisfies Record<string, Scene>;

export function begin(world: World): void {
  if (world.store.accounts.length === 0) return;
  // The stored policy goes out at once, marked as such; the same push without the mark follows
  // after 700 ms, with the settings as they are by then.
  pushPolicy(world, 'store');
  world.clock.after(ANSWERS_AFTER_MS, () => pushPolicy(world));
}

export const routes: Routes<ZivraCalls> = {
  zivra_policy_refresh(world) {
    world.clock.after(ANSWERS_AFTER_MS, () => pushPolicy(world));
  },

  async zivra_run_capability(world, { capability, args }) {
    const id = String(args.id ?? '');
    const switchRule = (enabled: boolean) =>
      protection['POST /widgets/protection-rules/categories'](world, { json: { id, enabled, kind: 'category' } });
    // The entries are functions, so building the table runs nothing. They call the handlers of the
    // scan and protection routes, so an action has the same effect as over those routes.
    const capabilities: Record<string, () => unknown> = {
      'scan.quick_start': () => scans['POST /widgets/pc-scan/start'](world, { json: { mode: 'quick' } }),
      'scan.full_start': () => scans['POST /widgets/pc-scan/start'](world, { json: { mode: 'full' } }),
      'scan.cancel': () => scans['POST /widgets/pc-scan/cancel'](world),
      'protection.category_enable': () => switchRule(true),
      'protection.category_disable': () => switchRule(false),
    };
    const run = capabilities[capability];
    if (!run) throw new Refusal(404, 'unknown_capability');
    const reply = (await run()) as JobOutcome | undefined;
    // A handler that returns nothing counts as success; only an explicit ok of false becomes a 409
    // with the handler's error.
    if (reply?.ok === false) throw new Refusal(409, reply.error ?? '');
  },
};

export const control = (world: World) => {
  const { running, store } = world;
  return {
    /** Changes the company's settings and pushes them. */
    decide(changes: Partial<ReturnType<typeof stored>>) {
      // Merges one level deep: a given connections list replaces the old one whole, and blocked:
      // null lifts a block.
      Object.assign(store.zivra, changes);
      pushPolicy(world);
    },
    loseLink() {
      running.zivra.reachable = false;
      world.push('vxrnetworksvpnstatus', { type: 'zivra_link_lost' });
    },
    findLink() {
      // Must be set before the push, which does nothing while the link is down. The push also
      // delivers settings changed in the meantime.
      running.zivra.reachable = true;
      pushPolicy(world);
    },
    /** Makes the next question fail. */
    fail(fault: Fault) {
      running.zivra.fault = fault;
    },
  };
};

function pushPolicy(world: World, source?: 'store'): void {
  const { running, store } = world;
  if (!running.zivra.reachable) return;
  const { enabled, connections, blocked } = store.zivra;
  // A disabled assistant is announced with these fields alone, without token, server or
  // connections.
  const about = { type: 'zivra_policy', ...(source && { source }), enabled };
  world.push(
    'vxrnetworksvpnstatus',
    enabled
      ? {
          ...about,
          token: running.zivra.token,
          server: world.companyServer,
          connections,
          default_connection_id: connections[0]?.id,
          default_model_id: connections[0]?.models[0]?.id,
          zivra_version: '2.1',
          ...(blocked && { blocked }),
        }
      : about,
  );
}

/** Answers for the company's server, which the host contacts directly. The events arrive one by one, after a delay. */
export async function answerQuestion(world: World, request: Request): Promise<Response> {
  const { running, store } = world;
  const { fault, token } = running.zivra;
  // Cleared before any check, so a fault affects a single request, whatever the outcome.
  running.zivra.fault = null;
  const refuse = (status: number, code: string) => Response.json({ detail: { code } }, { status });
  if (new URL(request.url).pathname !== '/api/v1/client/zivra/chat') return refuse(404, 'not_found');
  // The new token isn't pushed here: requests with the old one keep getting 401 until a policy
  // push, such as a refresh, brings the new one.
  if (fault === 'expired') running.zivra.token = `zivra-${world.clock.now()}`;
  if (fault === 'expired' || request.headers.get('Authorization') !== `Bearer ${token}`) {
    return refuse(401, 'invalid_token');
  }
  if (!store.zivra.enabled) return refuse(403, 'access_disabled');

  const { messages, connection_id: connectionId, model_id: modelId } = (await request.json()) as Question;
  const connection = store.zivra.connections.find(({ id }) => id === connectionId);
  if (!connection?.models.some(({ id }) => id === modelId)) return refuse(403, 'model_not_allowed');

  // A block outranks a fault. Either travels as an error event within a stream of status 200,
  // unlike the refusals above; a break is left to the stream.
  const refusal = store.zivra.blocked ?? (fault && fault !== 'break' ? { code: fault } : null);
  const events = refusal ? [{ event: 'error', data: refusal }] : answerTo(world, messages.at(-1)?.content ?? '');
  return new Response(stream(world, events, fault === 'break'), {
    headers: { 'Content-Type': 'text/event-stream' },
  });
}

interface Question {
  messages: ZivraMessage[];
  connection_id: string;
  model_id: string;
}

/**
 * The stream calls pull again only after the last call has finished, so events keep their order.
 * Three events leave at about 700, 1400 and 2100 ms; a break comes after the last of them, in
 * place of the regular end.
 */
function stream({ clock }: World, events: ZivraEvent[], breaks: boolean): ReadableStream<Uint8Array> {
  const left = [...events];
  return new ReadableStream({
    async pull(answer) {
      const next = left.shift();
      await delay(next ? ANSWERS_AFTER_MS : 0, clock);
      if (next) answer.enqueue(encode(next));
      else if (breaks) answer.error(new Error('The connection broke.'));
      else answer.close();
    },
  });
}

const encode = ({ event, data }: ZivraEvent) =>
  new TextEncoder().encode(`event: ${event}\ndata: ${JSON.stringify(data)}\n\n`);
