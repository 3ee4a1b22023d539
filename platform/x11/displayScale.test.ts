import { expect, test } from 'vitest';
import { displayScale } from './displayScale.ts';

/** Settings for GTK programs, all of them numbers. */
function settings(numbers: Record<string, number>): Buffer {
  const parts = Object.entries(numbers).map(([name, value]) => {
    const part = Buffer.alloc(4 + Math.ceil(name.length / 4) * 4 + 8);
    part.writeUInt16LE(name.length, 2);
    part.write(name, 4);
    part.writeInt32LE(value, part.length - 4);
    return part;
  });
  return Buffer.concat([Buffer.alloc(12), ...parts]);
}

test.each<[string, string, Record<string, number>, number]>([
  ['no desktop', '', {}, 1],
  ['a resolution', 'Xcursor.size:\t24\nXft.dpi:\t144\n', {}, 1.5],
  ['Xfce', 'Xft.dpi:\t120\n', { 'Gdk/WindowScalingFactor': 2, 'Xft/DPI': 122880 }, 2.5],
  ['GNOME', 'Xft.dpi:\t192\n', { 'Gdk/UnscaledDPI': 98304, 'Gdk/WindowScalingFactor': 2, 'Xft/DPI': 196608 }, 2],
])('the scale of %s', (_name, resources, numbers, scale) => {
  expect(displayScale(resources, settings(numbers))).toBe(scale);
});
