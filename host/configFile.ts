import { join } from 'node:path';
import { readJsonFile, writeJsonFile } from './jsonFile.ts';
import type { Services } from './services.ts';

/** A configuration in memory and on disk. */
export interface ConfigFile<Config> {
  readonly config: Readonly<Config>;
  /** Takes the change over and writes the file. */
  change(change: Partial<Config>): void;
}

/** Opening reads the file, so that nothing can be saved over it unread. */
export function openConfigFile<Config>(
  { paths, log }: Pick<Services, 'paths' | 'log'>,
  { file, title, read }: { file: string; title: string; read: (value: unknown) => Config },
): ConfigFile<Config> {
  const path = join(paths.appData, file);
  let config = read(readJsonFile(path, (error) => log.devWarn(`Could not read ${title}:`, error)));
  return {
    get config() {
      return config;
    },
    change(change) {
      config = { ...config, ...change };
      try {
        writeJsonFile(path, config);
      } catch (error) {
        log.devWarn(`Could not persist ${title}:`, error);
      }
    },
  };
}
