import { join } from 'node:path';
import { build } from 'vite';

/** The page bundle, as the host opens it when it runs from the sources. The desktop tests begin with this. */
export default async function buildPages(): Promise<void> {
  await build({ configFile: join(import.meta.dirname, '../vite.config.ts'), logLevel: 'warn' });
}
