import { chmod } from 'node:fs/promises';
import { join } from 'node:path';
import { build } from 'vite';
import { writeJsonFile } from '../../host/jsonFile.ts';
import { type InstallationSettings, SETTINGS_FILE } from '../../host/settings.ts';
import type { SceneName } from './scenes.ts';

const PROGRAM = 'orvex-backend';

/**
 * Creates an installation with the simulated backend, and a home folder that keeps the client away from the user's own
 * files. Returns the environment variables that point the client to both.
 */
export async function installSimulation(prefix: string, scene: SceneName = 'account'): Promise<NodeJS.ProcessEnv> {
  const folder = join(prefix, 'backend');
  await build({
    configFile: false,
    logLevel: 'warn',
    ssr: { noExternal: true },
    build: {
      ssr: join(import.meta.dirname, 'main.ts'),
      target: 'node24',
      outDir: folder,
      emptyOutDir: true,
      rolldownOptions: { output: { entryFileNames: PROGRAM, banner: '#!/usr/bin/env node' } },
    },
  });
  await chmod(join(folder, PROGRAM), 0o755);

  const settings: InstallationSettings = {
    secret: 'simulation',
    webSite: 'https://www.example.com/',
    externalLinks: {
      HALVERCREST_SITE: 'https://www.example.com/',
      PRIVACY_POLICY: 'https://www.example.com/privacy',
      TERMS_AND_CONDITIONS: 'https://www.example.com/terms',
      AGE_ENCRYPTION: 'https://age-encryption.org/',
      PASSWORD_VAULT_EXTENSION: 'https://www.example.com/extension',
    },
    // A real site that meets the requirements; example.com does not.
    referenceSite: 'https://debian.org/',
  };
  writeJsonFile(join(prefix, SETTINGS_FILE), settings);
  return { ORVEX_INSTALL_PREFIX: prefix, ORVEX_SCENE: scene, XDG_CONFIG_HOME: join(prefix, 'home') };
}
