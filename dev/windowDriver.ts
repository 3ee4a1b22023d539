import { execFile } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import type { DesktopWindow, Point } from '../platform/types.ts';

/**
 * Uses a window as a user would: it finds elements by their text, and uses a real mouse and keyboard. A target is a
 * text, or a selector that begins with "." or "#".
 */
export interface WindowDriver {
  readonly window: DesktopWindow;
  waitFor(target: string): Promise<void>;
  waitUntilGone(target: string): Promise<void>;
  /** From then on, the page gets all keys. */
  waitForKeyboard(): Promise<void>;
  /** A text has to be the complete label of an element. */
  click(target: string): Promise<void>;
  /** Clicks until the target is gone, because dialogs ignore clicks until the user can have read them. */
  clickAway(target: string): Promise<void>;
  /** Turns the mouse wheel towards the user, where the pointer is. */
  turnWheel(): Promise<void>;
  /** Types into the focused field, once there is one. */
  type(text: string): Promise<void>;
  /** A key by its X11 name, such as "Escape" or "ctrl+a". */
  press(key: string): Promise<void>;
  /** Waits for animations to end first, except for endless ones. */
  screenshot(file: string): Promise<void>;
}

/** Only ends what hangs, so it leaves enough time for the busiest machine. */
const TIMEOUT_MS = 60_000;
/** Two clicks in the same place within this time count as a double click. */
const DOUBLE_CLICK_MS = 500;
const run = promisify(execFile);

const shows = (target: string) =>
  /^[.#]/.test(target)
    ? `document.querySelector(${JSON.stringify(target)}) !== null`
    : `document.body.innerText.toLowerCase().includes(${JSON.stringify(target.toLowerCase())})`;

const IS_STILL = `document.getAnimations().every((one) => one.playState !== 'running' ||
  one.timeline !== document.timeline || one.effect.getComputedTiming().endTime === Infinity)`;

/** The position at which a click hits the target; null while it is missing or covered. */
const locate = (target: string) => `(() => {
  const target = ${JSON.stringify(target)};
  const fits = (one) => [one.ariaLabel, one.placeholder, one.textContent].some((text) => text?.trim() === target);
  const found = /^[.#]/.test(target)
    ? [...document.querySelectorAll(target)]
    : [...document.querySelectorAll('body *')].filter(fits).reverse();
  for (const one of found) {
    one.scrollIntoView({ block: 'nearest', behavior: 'instant' });
    const box = one.getBoundingClientRect();
    const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
    const hit = document.elementFromPoint(x, y);
    if (hit && (one.contains(hit) || hit.contains(one))) return { x, y };
  }
  return null;
})()`;

let lastClick = { place: '', at: 0 };

export function driveWindow(window: DesktopWindow): WindowDriver {
  /** Repeats the expression until its value is truthy. */
  async function ask<Answer>(expression: string, failure: string): Promise<Answer> {
    for (const deadline = performance.now() + TIMEOUT_MS; performance.now() < deadline; await sleep(50)) {
      const answer = await window.run(expression).catch(() => null);
      if (answer) return answer as Answer;
    }
    const text = await window.run('document.body.innerText').catch(String);
    throw new Error(`${failure}. The window shows: ${String(text).replace(/\s+/g, ' ').slice(0, 500)}`);
  }

  /** The position of the target, once it no longer moves: the page may be scrolling to it. */
  async function find(target: string): Promise<Point> {
    const look = () => ask<Point>(locate(target), `There is no "${target}" to click`);
    for (let before = await look(); ; ) {
      await sleep(50);
      const now = await look();
      if (now.x === before.x && now.y === before.y) return now;
      before = now;
    }
  }

  async function clickAt({ x, y }: Point): Promise<void> {
    // The page itself may not know the position of its window yet.
    const place = [x + window.bounds.x, y + window.bounds.y].map((at) => String(Math.round(at)));
    if (lastClick.place === String(place)) await sleep(Math.max(0, lastClick.at + DOUBLE_CLICK_MS - performance.now()));
    await run('xdotool', ['mousemove', ...place, 'click', '1']);
    lastClick = { place: String(place), at: performance.now() };
  }

  return {
    window,
    waitFor: (target) => ask(shows(target), `"${target}" did not appear`),
    waitUntilGone: (target) => ask(`!(${shows(target)})`, `"${target}" did not go away`),
    waitForKeyboard: () => ask('document.hasFocus()', 'The window did not get the keyboard'),
    click: async (target) => clickAt(await find(target)),
    async clickAway(target) {
      const look = () => window.run(locate(target)) as Promise<Point | null>;
      for (let place: Point | null = await find(target); place; place = await look()) {
        await clickAt(place);
        await sleep(DOUBLE_CLICK_MS);
      }
    },
    async turnWheel() {
      await run('xdotool', ['click', '5']);
    },
    async type(text) {
      await ask('document.hasFocus() && document.activeElement.matches("input, textarea")', 'No field has the cursor');
      await run('xdotool', ['type', '--delay', '15', text]);
    },
    async press(key) {
      await run('xdotool', ['key', key]);
    },
    async screenshot(file) {
      await ask(IS_STILL, 'The window never stands still');
      const { x, y, width, height } = window.bounds;
      await run('import', ['-window', 'root', '-crop', `${width}x${height}+${x}+${y}`, '+repage', file]);
    },
  };
}
