import { createSignal } from './signal.ts';
import type { Theme } from './types.ts';

/**
 * The theme, either chosen by the application or the desktop's own. `followDesktop` has to report the desktop's
 * preference; until then, it is assumed to be light.
 */
export function createTheme(followDesktop: (prefersDark: (dark: boolean) => void) => void): Theme {
  const changed = createSignal();
  let source: Theme['source'] = 'system';
  let desktopDark = false;

  const isDark = () => (source === 'system' ? desktopDark : source === 'dark');
  function change(apply: () => void): void {
    const before = isDark();
    apply();
    if (isDark() !== before) changed.raise();
  }
  followDesktop((dark) =>
    change(() => {
      desktopDark = dark;
    }),
  );

  return {
    get source() {
      return source;
    },
    set source(next) {
      change(() => {
        source = next;
      });
    },
    get dark() {
      return isDark();
    },
    onChange: changed.subscribe,
  };
}
