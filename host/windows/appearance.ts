import type { AppearanceState } from '../../contract/index.ts';
import type { PageHandlers, Services } from '../services.ts';
import { isAppearance, type WindowState } from './windowState.ts';

/** The appearance of all windows: dark, light or the same as the desktop. */
export function createAppearance({ platform }: Services, state: WindowState) {
  /** Pages and window backgrounds follow the platform's theme automatically. */
  function applyAppearance(): void {
    platform.theme.source = state.config.appearance;
  }

  const appearance = (): AppearanceState => ({
    appearance: state.config.appearance,
    resolved: platform.theme.dark ? 'dark' : 'light',
  });

  return {
    applyAppearance,
    handlers: {
      requests: {
        'get-appearance': appearance,
        'set-appearance': (_from, mode: unknown) => {
          if (!isAppearance(mode)) return appearance();
          if (mode !== state.config.appearance) state.change({ appearance: mode });
          applyAppearance();
          return appearance();
        },
      },
    } satisfies PageHandlers,
  };
}
