import type { Bus } from './dbus/bus.ts';
import { followColorScheme } from './dbus/portal.ts';
import { createSignal } from './signal.ts';
import type { Theme } from './types.ts';

/** Light or dark, as the application chose or the desktop prefers. A desktop that does not say counts as light. */
export function createTheme(session: Promise<Bus | null>): Theme {
  const changed = createSignal();
  let source: Theme['source'] = 'system';
  let desktopDark = false;

  const theme: Theme = {
    get source() {
      return source;
    },
    set source(next) {
      change(() => {
        source = next;
      });
    },
    get dark() {
      return source === 'system' ? desktopDark : source === 'dark';
    },
    onChange: changed.subscribe,
  };
  void session.then((bus) => {
    if (!bus) return;
    followColorScheme(bus, (dark) =>
      change(() => {
        desktopDark = dark;
      }),
    );
  });
  return theme;

  function change(apply: () => void) {
    const before = theme.dark;
    apply();
    if (theme.dark !== before) changed.raise();
  }
}
