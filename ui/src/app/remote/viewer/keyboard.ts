import type { RdpInputEvent } from '../../../../../contract/endpoints/remoteSessions.ts';
import { RDP_KEY_SCANCODES } from './scancodes.ts';

const RELEASE = 0x8000;
const EXTENDED = 0x0100;
/** The keys after which the browser waits for a letter, such as ´ in é. It does not report releases in the meantime. */
const COMPOSING_KEYS = ['Dead', 'Compose'];
/** The names of the modifiers, and a key for each. */
const MODIFIERS: Readonly<Record<string, string>> = {
  Shift: 'ShiftLeft',
  Control: 'ControlLeft',
  Alt: 'AltLeft',
  AltGraph: 'AltRight',
  Meta: 'MetaLeft',
};

type Modifiers = Pick<KeyboardEvent, 'getModifierState'>;

/** Presses and releases keys on the other computer. */
export function createKeyboard(send: (event: RdpInputEvent) => void, knowsAllKeys: () => boolean) {
  /** The names of the pressed keys by their codes, in the order in which they were pressed. */
  const pressed = new Map<string, string>();
  let isComposing = false;

  function tell(code: string, released: boolean): void {
    const value = RDP_KEY_SCANCODES.get(code) ?? 0;
    // Only computers that send a stream know keys by their names.
    if (!code || (value === 0 && !knowsAllKeys())) return;
    const flags = (released ? RELEASE : 0) | (value > 255 ? EXTENDED : 0);
    send({ kind: 'key', flags, scancode: value & 255, code });
  }

  function release(code: string): void {
    pressed.delete(code);
    tell(code, true);
  }

  /** With sticky keys, a modifier applies to the next key, although the user has already released it. */
  function stickyModifiers(event: Modifiers): string[] {
    const names = [...pressed.values()];
    return Object.entries(MODIFIERS)
      .filter(([name, code]) => event.getModifierState(name) && !names.includes(name) && !pressed.has(code))
      .map(([, code]) => code);
  }

  /** Releases the keys whose release was not reported. Only modifiers can still be held. */
  function catchUp(event: Modifiers): void {
    if (!isComposing) return;
    for (const [code, key] of pressed) if (!event.getModifierState(key)) release(code);
  }

  return {
    catchUp,
    press(event: Modifiers & Pick<KeyboardEvent, 'code' | 'key'>): void {
      const { code, key } = event;
      catchUp(event);
      pressed.set(code, key);
      const sticky = key in MODIFIERS ? [] : stickyModifiers(event);
      for (const modifier of sticky) tell(modifier, false);
      tell(code, false);
      for (const modifier of sticky) tell(modifier, true);
      if (!COMPOSING_KEYS.includes(key)) return;
      isComposing = true;
      release(code);
    },
    release(code: string): void {
      isComposing = false;
      release(code);
    },
    releaseAll(): void {
      for (const code of pressed.keys()) release(code);
    },
  };
}
