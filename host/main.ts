import { userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { acquireInstanceLock } from '../platform/instanceLock.ts';
import { openPlatform } from '../platform/platform.ts';
import { PlatformError } from '../platform/platformError.ts';
import { relaunch } from './relaunch.ts';
import { startHost } from './start.ts';

const folder = join(import.meta.dirname, '..');
/** Only an installation runs the built bundle. */
const development = import.meta.filename.endsWith('.ts');

// A broken promise somewhere must not take the tunnel's client down.
process.on('unhandledRejection', (error) => console.error('[main]', error));

const host = await startHost({
  env: process.env,
  application: { folder, resources: development ? folder : dirname(folder), development },
  launch: { args: process.argv.slice(2), folder: process.cwd() },
  guardName: `orvex-client-singleton-${userInfo().uid}`,
  acquireInstanceLock,
  openPlatform,
  relaunch,
  exit: process.exit,
}).catch((error: Error) => {
  console.error('[main]', error instanceof PlatformError ? error.message : error);
  process.exit(1);
});
if (!host) process.exit(0);
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => host.quit());
