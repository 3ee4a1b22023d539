import type { RdpInputEvent } from '../../../../../contract/endpoints/remoteSessions.ts';
import { RDP_KEY_SCANCODES } from './scancodes.ts';

const RELEASE = 0x8000;
const EXTENDED = 0x0100;
/** The names of the modifiers, and a key for each. */
const MODIFIERS: Readonly<Record<string, string>> = {
  Shift: 'ShiftLeft',
  Control: 'ControlLeft',
  Alt: 'AltLeft',
  AltGraph: 'AltRight',
  Meta: 'MetaLeft',
};

type Modifiers = Pick<KeyboardEvent, 'getModifierState'>;
type Key = Modifiers & Pick<KeyboardEvent, 'code' | 'key'>;

/** With Shift, the Alt key is called Meta. */
const isModifier = (key: string, name: string) => key === name || (key === 'Meta' && name === 'Alt');
const isHeld = (key: string, event: Modifiers) =>
  Object.keys(MODIFIERS).some((name) => isModifier(key, name) && event.getModifierState(name));

/**
 * Whether the browser now waits for a letter, such as the e of é, or after Ctrl+Shift+U for the number of a character.
 * It does not report releases in the meantime.
 */
const startsComposing = (event: Key) =>
  ['Dead', 'Compose'].includes(event.key) ||
  (event.key.toUpperCase() === 'U' && event.getModifierState('Control') && event.getModifierState('Shift'));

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
    const keys = [...pressed.values()];
    return Object.entries(MODIFIERS)
      .filter(([name]) => event.getModifierState(name) && !keys.some((key) => isModifier(key, name)))
      .map(([, code]) => code);
  }

  /** Releases the keys whose release was not reported: after a shortcut of the desktop, or while the browser waits. */
  function catchUp(event: Modifiers): void {
    // Other keys can be held, too, but only a modifier is part of the next event.
    for (const [code, key] of pressed) if ((isComposing || key in MODIFIERS) && !isHeld(key, event)) release(code);
  }

  return {
    catchUp,
    press(event: Key): void {
      const { code, key } = event;
      catchUp(event);
      pressed.set(code, key);
      const sticky = key in MODIFIERS ? [] : stickyModifiers(event);
      for (const modifier of sticky) tell(modifier, false);
      tell(code, false);
      for (const modifier of sticky) tell(modifier, true);
      if (!startsComposing(event)) return;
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
