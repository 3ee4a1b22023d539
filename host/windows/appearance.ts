import type { AppearanceState } from '../../contract/index.ts';
import type { PageHandlers, Services } from '../services.ts';
import { isAppearance, type WindowState } from './windowState.ts';

/** Dark, light or as the desktop has it: for every window of the client at once. */
export function createAppearance({ platform }: Services, state: WindowState) {
  /** Pages and window backgrounds follow the theme by themselves. */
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
