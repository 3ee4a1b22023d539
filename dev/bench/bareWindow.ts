import { type ChildProcess, spawn } from 'node:child_process';
import { findBrowser } from '../../platform/browser.ts';

/** Opens a page in a plain browser window, without the client. `profile` is the folder for the browser's files. */
export function openBareWindow(page: string, profile: string, env: NodeJS.ProcessEnv, place: string[]): ChildProcess {
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
  const options = [`--app=file://${page}`, `--user-data-dir=${profile}`, '--no-first-run', ...place, ...asRoot];
  return spawn(findBrowser(), options, { env, stdio: 'ignore' });
}
