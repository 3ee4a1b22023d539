import { expect, test } from 'vitest';
import sheet from './tokens.css?raw';

type Colour = [red: number, green: number, blue: number, opacity: number];

const colours = new Map(
  [...sheet.matchAll(/(--[\w-]+): light-dark\((#\w+), (#\w+)\)/g)].map(([, name, light, dark]) => [
    name,
    { light: parse(light ?? ''), dark: parse(dark ?? '') },
  ]),
);

function parse(hex: string): Colour {
  const [red = 0, green = 0, blue = 0, opacity = 255] = (hex.match(/\w\w/g) ?? []).map((pair) =>
    Number.parseInt(pair, 16),
  );
  return [red, green, blue, opacity / 255];
}

function over([red, green, blue, opacity]: Colour, below: Colour): Colour {
  const mix = (channel: number, under: number) => channel * opacity + under * (1 - opacity);
  return [mix(red, below[0]), mix(green, below[1]), mix(blue, below[2]), 1];
}

function luminance([red, green, blue]: Colour): number {
  const linear = (channel: number) => {
    const share = channel / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  };
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue);
}

function contrast(a: Colour, b: Colour): number {
  const [dim = 0, bright = 0] = [luminance(a), luminance(b)].sort((x, y) => x - y);
  return (bright + 0.05) / (dim + 0.05);
}

const UNKNOWN: Colour = [Number.NaN, 0, 0, 1];
const TONES = ['accent', 'green', 'amber', 'red', 'violet'];
const SURFACES = ['base', 'raised', 'overlay', 'sunken', 'field'].map((name) => `--surface-${name}`);
const TEXTS = ['--text', '--text-muted', '--text-faint', ...TONES.map((tone) => `--${tone}-text`)];

/** A text colour, its background, and the surface below if the background is translucent. */
const pairs: string[][] = [
  ...TEXTS.flatMap((text) => SURFACES.map((surface) => [text, surface])),
  ...['--text', '--text-muted', '--text-faint'].map((text) => [text, '--surface-hover', '--surface-raised']),
  ...['--text', '--text-muted'].map((text) => [text, '--surface-pressed', '--surface-raised']),
  ...TONES.flatMap((tone) => [
    [`--${tone}-text`, `--${tone}-soft`, '--surface-base'],
    [`--${tone}-text`, `--${tone}-soft`, '--surface-raised'],
    ['--text-on-accent', `--${tone}`],
  ]),
  ['--text-on-accent', '--accent-hover'],
];

test.each(['light', 'dark'] as const)('every text has enough contrast in the %s scheme', (scheme) => {
  const colour = (name = '--surface-base') => colours.get(name)?.[scheme] ?? UNKNOWN;
  const faint = pairs
    .map(([text, surface, below]) => {
      const ratio = contrast(colour(text), over(colour(surface), colour(below)));
      return { text, surface, below, ratio };
    })
    .filter(({ ratio }) => !(ratio >= 4.5));
  expect(faint).toEqual([]);
});
