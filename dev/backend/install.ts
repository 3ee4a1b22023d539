import { chmod } from 'node:fs/promises';
import { join } from 'node:path';
import { build } from 'vite';
import { writeJsonFile } from '../../host/jsonFile.ts';
import { type InstallationSettings, SETTINGS_FILE } from '../../host/settings.ts';

const PROGRAM = 'orvex-backend';

/** Lays out an installation whose backend is the simulated one; `ORVEX_INSTALL_PREFIX` leads the host to it. */
export async function installSimulatedBackend(prefix: string): Promise<void> {
  const folder = join(prefix, 'backend');
  await build({
    configFile: false,
    logLevel: 'warn',
    ssr: { noExternal: true },
    build: {
      ssr: join(import.meta.dirname, 'main.ts'),
      target: 'node20',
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
      PRIVACY_POLICY: 'https://www.example.com/privacy',
      TERMS_AND_CONDITIONS: 'https://www.example.com/terms',
      PASSWORD_VAULT_EXTENSION: 'https://www.example.com/extension',
    },
  };
  writeJsonFile(join(prefix, SETTINGS_FILE), settings);
}
