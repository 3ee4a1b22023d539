/** Runs the host in a process of its own, and lets the parent process evaluate expressions in its pages. */
import { join } from 'node:path';
import { startOwnHost } from '../ownHost.ts';

interface Question {
  id: number;
  /** Part of the page's address. */
  page: string;
  expression: string;
}

const app = join(import.meta.dirname, '../../build/app');
const host = await startOwnHost(process.env, { folder: app, resources: app }, () => process.exit());

process.on('message', async ({ id, page, expression }: Question) => {
  const window = host.windows().find(({ url }) => url.includes(page));
  process.send?.({ id, value: await window?.run(expression).catch(() => undefined) });
});
process.on('disconnect', () => process.exit());
