import { join } from 'node:path';
import { readJsonFile, writeJsonFile } from './jsonFile.ts';
import type { Services } from './services.ts';

/** A configuration that is kept in memory and on disk. */
export interface ConfigFile<Config> {
  readonly config: Readonly<Config>;
  /** Applies the change and writes the file. */
  change(change: Partial<Config>): void;
}

/** Reads the file immediately, so that it can never be overwritten without having been read. */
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
