import type { RdpInputEvent } from '../../../../../contract/endpoints/remoteSessions.ts';
import { RDP_KEY_SCANCODES } from './scancodes.ts';

const RELEASE = 0x8000;
const EXTENDED = 0x0100;

/** Presses and releases keys on the other computer. */
export function createKeyboard(send: (event: RdpInputEvent) => void, knowsAllKeys: () => boolean) {
  /** In the order in which they were pressed. */
  const pressed = new Set<string>();

  function tell(code: string, released: boolean): void {
    const value = RDP_KEY_SCANCODES.get(code) ?? 0;
    // Only computers that send a stream know keys by their names.
    if (!code || (value === 0 && !knowsAllKeys())) return;
    const flags = (released ? RELEASE : 0) | (value > 255 ? EXTENDED : 0);
    send({ kind: 'key', flags, scancode: value & 255, code });
  }

  return {
    press(code: string): void {
      pressed.add(code);
      tell(code, false);
    },
    release(code: string): void {
      pressed.delete(code);
      tell(code, true);
    },
    releaseAll(): void {
      for (const code of pressed) tell(code, true);
      pressed.clear();
    },
  };
}
