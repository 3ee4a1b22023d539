/**
 * A backend without a company behind it: believable accounts, profiles, a tunnel and all the rest, in
 * plain TypeScript. `main.ts` makes a program of it; the pages' browser preview runs it in the page.
 */
import type { BackendRecord, EndpointResponse } from '../../contract/index.ts';
import { type Clock, delay } from '../../ui/src/app/clock.ts';
import { saveAccounts } from './accounts.ts';
import { notify } from './notifications.ts';
import { routes, WORKING_TIMES } from './routes.ts';
import { type Rule, takeRule } from './rules.ts';
import { type SceneName, setScene } from './scenes.ts';
import { finishSignIn, startSignIn } from './signIn.ts';
import { disconnect, idleTunnel, runCourse } from './tunnel.ts';
import type { TunnelCourse } from './tunnelCourses.ts';
import { type Disk, type PushSocket, Refusal, type Store, textOf, type World } from './world.ts';

export interface SimulationOptions {
  clock: Clock;
  disk: Disk;
  push(socket: PushSocket, message: BackendRecord): void;
  /** Ends the backend as a real one that crashes. */
  crash(error: string, request: string): void;
  scene: SceneName;
  signInPage: string;
}

export interface Simulation extends SimulationControl {
  /** Answers a request line of the host; a rule may leave it without an answer for ever. */
  answer(request: BackendRecord): Promise<BackendRecord>;
}

/** What a test or a demonstration can do to the backend; each takes and gives plain JSON. */
export interface SimulationControl {
  /** Starts over in another state. */
  enter(scene: SceneName): void;
  /** Meets requests by this rule from now on; newer rules go first. */
  rule(rule: Rule): void;
  /** How the next connects will go, one after the other; the ones after them succeed. */
  planConnects(courses: TunnelCourse[]): void;
  /** Takes the tunnel through a course now. */
  runTunnel(course: TunnelCourse): void;
  /** A new notification for the user. */
  notify(type: string, message: string): void;
  /** Pushes anything. */
  push(socket: PushSocket, message: BackendRecord): void;
  crash(error: string): void;
  /** What the host asked since the backend started, oldest first. */
  journal(): BackendRecord[];
}

/** Where the simulation keeps its own state, so that a restart of the backend goes on with it. */
const STATE_FILE = 'cnf/simulation.json';

export function createSimulation({ clock, disk, push, crash, scene, signInPage }: SimulationOptions): Simulation {
  const asked: BackendRecord[] = [];
  let { store, rules } = setScene(scene, clock.now());
  const saved = JSON.parse(disk.read(STATE_FILE) || '{}') as { scene?: SceneName; store?: Store };
  if (saved.scene === scene && saved.store) store = saved.store;

  const world: World = {
    clock,
    disk,
    push,
    signInPage,
    store,
    tunnel: idleTunnel(),
    nextConnects: [],
    registrations: [],
    cancelUpdate: null,
    signIn: null,
  };
  saveAccounts(world);

  async function answer(request: BackendRecord): Promise<BackendRecord> {
    asked.push(request);
    const action = textOf(request.action);
    const target = textOf(request.path) || action;
    const rule = takeRule(rules, target);
    if (rule?.reply === 'silence') return new Promise(() => undefined);
    await delay(rule?.delay ?? WORKING_TIMES[target] ?? 0, clock);
    if (rule?.reply === 'crash') {
      crash('The simulated backend was told to crash.', target);
      return new Promise(() => undefined);
    }
    const reply = rule?.reply ? endpointResponse(rule.reply.status ?? 200, rule.reply.body) : act(action, request);
    disk.write(STATE_FILE, JSON.stringify({ scene, store: world.store }));
    return { ...reply, requestId: request.requestId };
  }

  function act(action: string, request: BackendRecord): object {
    if (action === 'http_request') return callRoute(world, request);
    if (action === 'START_AUTH') return startSignIn(world);
    if (action === 'HANDLE_AD_CALLBACK') return finishSignIn(world, request);
    return { ok: false, error: 'unknown_action' };
  }

  return {
    answer,
    enter(next) {
      disconnect(world);
      scene = next;
      ({ store, rules } = setScene(next, clock.now()));
      Object.assign(world.store, store);
      saveAccounts(world);
      push('vxrnetworksvpnstatus', { type: 'refresh_app_variables' });
    },
    rule: (rule) => void rules.push({ ...rule }),
    planConnects: (courses) => void world.nextConnects.push(...courses),
    runTunnel: (course) => runCourse(world, course),
    notify: (type, message) => notify(world, type, message),
    push,
    crash: (error) => crash(error, ''),
    journal: () => asked,
  };
}

function callRoute(world: World, request: BackendRecord): EndpointResponse {
  const { path, method = 'GET', json = {}, query = {}, files = [] } = request;
  const handler = routes[`${method} ${path}`];
  if (!handler) return endpointResponse(404, { error: `The simulated backend has no ${method} ${path}.` });
  try {
    const body = handler(world, { json, query, files } as Parameters<typeof handler>[1]);
    return isWhole(body) ? body : endpointResponse(200, body);
  } catch (error) {
    if (error instanceof Refusal) return endpointResponse(error.status, { error: error.message });
    throw error;
  }
}

const endpointResponse = (status: number, body: unknown): EndpointResponse => ({
  ok: status < 400,
  status,
  headers: {},
  body_type: typeof body === 'string' ? 'text' : 'json',
  body,
  error: null,
});

const isWhole = (body: unknown): body is EndpointResponse =>
  typeof body === 'object' && body !== null && 'body_type' in body;
