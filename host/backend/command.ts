import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isExecutable } from '../../platform/executables.ts';
import type { Application } from '../paths.ts';

/** The command that starts the backend. */
export interface BackendCommand {
  command: string;
  args: string[];
  cwd: string;
  /** A self-contained program, rather than a script that needs an interpreter. */
  frozen: boolean;
}

const PROGRAM = 'orvex-backend';
const SCRIPT = 'orvex_client.py';

export function resolveBackendCommand(
  env: NodeJS.ProcessEnv,
  application: Application,
  installPrefix: string,
): BackendCommand {
  const places = [application.resources, join(installPrefix, 'resources'), installPrefix, application.folder];
  const folders = places.map((place) => join(place, 'backend'));
  const program = folders.map((folder) => join(folder, PROGRAM)).find(isExecutable);
  if (program) return { command: program, args: [], cwd: dirname(program), frozen: true };

  const cwd = folders.find((folder) => existsSync(join(folder, SCRIPT))) ?? join(application.folder, 'backend');
  const interpreters = [env.ORVEX_PYTHON, join(installPrefix, 'venv/bin/python3'), join(cwd, '../venv/bin/python3')];
  return {
    command: interpreters.find((path) => path && existsSync(path)) ?? 'python3',
    args: ['-X', 'utf8', '-u', join(cwd, SCRIPT)],
    cwd,
    frozen: false,
  };
}
