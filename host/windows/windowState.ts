import { join } from 'node:path';
import { APPEARANCES, type AppearanceMode } from '../../contract/index.ts';
import type { Rect } from '../../platform/types.ts';
import { recordOf } from '../fields.ts';
import { readJsonFile, writeJsonFile } from '../jsonFile.ts';
import type { Services } from '../services.ts';
import { normalizeMainWindowBounds } from './mainWindowPlacement.ts';

/** Where the main window stands and how the client looks. Fields of other versions are kept as they are. */
export interface WindowStateConfig {
  mainWindowBounds: Rect | null;
  mainWindowExpanded: boolean;
  appearance: AppearanceMode;
  [other: string]: unknown;
}

export interface WindowState {
  readonly config: Readonly<WindowStateConfig>;
  /** Takes the change over and writes the file. */
  change(change: Partial<WindowStateConfig>): void;
}

/** Reads the file, so that nothing can be saved over it unread. */
export function loadWindowState({ paths, log }: Services): WindowState {
  const file = join(paths.appData, 'window-state.json');
  let config = toWindowStateConfig(readJsonFile(file, (error) => log.devWarn('Could not read window state:', error)));
  return {
    get config() {
      return config;
    },
    change(change) {
      config = { ...config, ...change } as WindowStateConfig;
      try {
        writeJsonFile(file, config);
      } catch (error) {
        log.devWarn('Could not persist window state:', error);
      }
    },
  };
}

export function toWindowStateConfig(value: unknown): WindowStateConfig {
  const stored = recordOf(value);
  const mainWindowExpanded = stored?.mainWindowExpanded === true;
  return {
    ...stored,
    mainWindowBounds: normalizeMainWindowBounds(stored?.mainWindowBounds, mainWindowExpanded),
    mainWindowExpanded,
    appearance: isAppearance(stored?.appearance) ? stored.appearance : 'dark',
  };
}

export function isAppearance(value: unknown): value is AppearanceMode {
  return APPEARANCES.some((appearance) => appearance === value);
}
