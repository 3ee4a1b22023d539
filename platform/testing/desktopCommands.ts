import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { expect } from 'vitest';
import type { DesktopWindow, Point } from '../types.ts';
import { eventually } from './eventually.ts';

/** Runs a program on the virtual desktop, and returns its output. */
export const run = async (program: string, ...args: (string | number)[]) =>
  (await promisify(execFile)(program, args.map(String))).stdout.trim();
export const xdotool = (...args: (string | number)[]) => run('xdotool', ...args);
export const focusedTitle = () => xdotool('getwindowfocus', 'getwindowname');

/** From then on, the page gets all keys. */
export const expectFocus = (window: DesktopWindow) =>
  eventually(async () => expect(await window.run('document.hasFocus()')).toBe(true));

/** Drags the mouse with the left button, in several steps. */
export async function drag(from: Point, way: Point) {
  await xdotool('mousemove', from.x, from.y, 'mousedown', 1);
  for (const part of [0.25, 0.5, 0.75, 1]) await xdotool('mousemove', from.x + way.x * part, from.y + way.y * part);
  await xdotool('mouseup', 1);
}
