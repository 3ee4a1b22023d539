import { setTimeout as sleep } from 'node:timers/promises';
import type { DevTools } from './devtools.ts';
import type { Popups } from './popups.ts';
import type { Platform } from './types.ts';

/** A script that chooses the proxy has to be fetched first. */
const PATIENCE_MS = [100, 900, 4000];
/** The record comes at once, unless the browser ends just now. */
const RECORD_MS = 3000;

interface NetworkEvent {
  id2?: { local?: string };
  args: { params?: { url?: string; host?: string; proxy_info?: string; source_start_time?: string } };
}

/** What belongs to one connection shares it. The browser gives the bare id again once a connection has ended. */
const connectionOf = ({ id2, args }: NetworkEvent): string => `${id2?.local} ${args.params?.source_start_time}`;

/** One question waits for the other: the browser keeps one record at a time. */
export function createProxyFinder(engine: () => Promise<[DevTools, Popups]>): Platform['findProxy'] {
  let last: Promise<unknown> = Promise.resolve();
  return (address) => {
    const found = last.then(async () => findProxy(...(await engine()), address));
    last = found.catch(() => {});
    return found;
  };
}

/**
 * The way that the browser takes to an https address, by all that the desktop's proxy settings hold. It answers no
 * such question, but writes down what it does when it gets ready to connect there.
 */
async function findProxy(devTools: DevTools, popups: Popups, address: string): Promise<string> {
  const { origin } = new URL(address);
  const prepare = `void document.head.append(
    Object.assign(document.createElement('link'), { rel: 'preconnect', href: ${JSON.stringify(origin)} }))`;
  for (const patience of PATIENCE_MS) {
    const events = await recordNetwork(devTools, async () => {
      await popups.run(prepare);
      await sleep(patience);
    });
    const way = wayTo(origin, events);
    if (way) return way;
  }
  throw new Error(`The browser does not say how it connects to ${origin}.`);
}

function wayTo(origin: string, events: readonly NetworkEvent[]): string | null {
  const connections = events.filter(({ args }) => args.params?.url === `${origin}/`).map(connectionOf);
  const chosen = events.find((event) => event.args.params?.proxy_info && connections.includes(connectionOf(event)));
  if (chosen) return chosen.args.params?.proxy_info ?? null;
  // It looks up only the names of those that it connects to itself.
  return events.some(({ args }) => args.params?.host === origin) ? 'DIRECT' : null;
}

async function recordNetwork(devTools: DevTools, act: () => Promise<void>): Promise<NetworkEvent[]> {
  const { sessionId } = await devTools.browser.send('Target.attachToBrowserTarget');
  const session = devTools.session(sessionId);
  try {
    const events: NetworkEvent[] = [];
    session.on('Tracing.dataCollected', ({ value }) => void events.push(...(value as NetworkEvent[])));
    const complete = new Promise<void>((resolve) => session.on('Tracing.tracingComplete', () => resolve()));
    await session.send('Tracing.start', {
      traceConfig: { includedCategories: ['netlog'], excludedCategories: ['*'] },
      transferMode: 'ReportEvents',
    });
    await act();
    await session.send('Tracing.end');
    await Promise.race([complete, sleep(RECORD_MS, undefined, { ref: false })]);
    return events;
  } finally {
    devTools.browser.tell('Target.detachFromTarget', { sessionId });
  }
}
