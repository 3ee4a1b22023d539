import { setTimeout as sleep } from 'node:timers/promises';
import type { DevTools } from './devtools.ts';
import type { Popups } from './popups.ts';

/** The delays before reading the log. If a script selects the proxy, the browser has to download it first. */
const PATIENCE_MS = [100, 900, 4000];
/** The log arrives immediately, unless the browser is closing. */
const RECORD_MS = 3000;

interface NetworkEvent {
  id2?: { local?: string };
  args: { params?: { url?: string; host?: string; proxy_info?: string; source_start_time?: string } };
}

/** Identifies the connection that an event belongs to. The id alone is not unique, because the browser reuses it. */
const connectionOf = ({ id2, args }: NetworkEvent): string => `${id2?.local} ${args.params?.source_start_time}`;

/**
 * Finds out which proxy the browser uses for an https address, according to the desktop's settings. There is no direct
 * way to ask, so this makes the browser preconnect to the address, and reads the decision from its network log.
 */
export async function findProxy(devTools: DevTools, popups: Popups, address: string): Promise<string> {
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
  throw new Error(`The proxy for ${origin} could not be determined.`);
}

function wayTo(origin: string, events: readonly NetworkEvent[]): string | null {
  const connections = events.filter(({ args }) => args.params?.url === `${origin}/`).map(connectionOf);
  const chosen = events.find((event) => event.args.params?.proxy_info && connections.includes(connectionOf(event)));
  if (chosen) return chosen.args.params?.proxy_info ?? null;
  // The browser only resolves host names itself when it does not use a proxy.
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
