/** Converts labels of international names between their readable form and the "xn--" form (RFC 3492). */

const BASE = 36;
const FIRST_CODE_POINT = 128;
const FIRST_BIAS = 72;
const PREFIX = 'xn--';
const DIGITS = 'abcdefghijklmnopqrstuvwxyz0123456789';

/** The readable form of a label. Null for an invalid "xn--" label. */
export function decodePunycodeLabel(label: string): string | null {
  if (!label.toLowerCase().startsWith(PREFIX)) return label;
  const input = label.slice(PREFIX.length).toLowerCase();
  const delimiter = input.lastIndexOf('-');
  const output = codePoints(input.slice(0, Math.max(delimiter, 0)));
  if (output.some((point) => point >= FIRST_CODE_POINT)) return null;

  let point = FIRST_CODE_POINT;
  let bias = FIRST_BIAS;
  let delta = 0;
  for (let at = delimiter + 1; at < input.length; ) {
    const before = delta;
    for (let weight = 1, k = BASE; ; k += BASE) {
      const digit = DIGITS.indexOf(input[at++] ?? '?');
      if (digit < 0) return null;
      delta += digit * weight;
      if (delta > Number.MAX_SAFE_INTEGER) return null;
      const threshold = thresholdAt(k, bias);
      if (digit < threshold) break;
      weight *= BASE - threshold;
      if (weight > Number.MAX_SAFE_INTEGER) return null;
    }
    const length = output.length + 1;
    bias = adaptBias(delta - before, length, before === 0);
    point += Math.floor(delta / length);
    delta %= length;
    if (point > 0x10ffff || (point >= 0xd800 && point <= 0xdfff)) return null;
    output.splice(delta++, 0, point);
  }
  return String.fromCodePoint(...output);
}

/** The "xn--" form of a label. ASCII labels stay unchanged. */
export function encodePunycodeLabel(label: string): string {
  const input = codePoints(label);
  const basic = input.filter((point) => point < FIRST_CODE_POINT);
  if (basic.length === input.length) return label;

  let output = String.fromCodePoint(...basic);
  if (output) output += '-';
  let point = FIRST_CODE_POINT;
  let bias = FIRST_BIAS;
  let delta = 0;
  let handled = basic.length;
  while (handled < input.length) {
    const next = Math.min(...input.filter((other) => other >= point));
    delta += (next - point) * (handled + 1);
    point = next;
    for (const other of input) {
      if (other < point) delta++;
      if (other !== point) continue;
      output += variableLength(delta, bias);
      bias = adaptBias(delta, handled + 1, handled === basic.length);
      delta = 0;
      handled++;
    }
    delta++;
    point++;
  }
  return PREFIX + output;
}

const codePoints = (text: string): number[] => Array.from(text, (character) => character.codePointAt(0) ?? 0);

const thresholdAt = (k: number, bias: number): number => Math.min(Math.max(k - bias, 1), 26);

function variableLength(delta: number, bias: number): string {
  let digits = '';
  let rest = delta;
  for (let k = BASE; ; k += BASE) {
    const threshold = thresholdAt(k, bias);
    if (rest < threshold) return digits + DIGITS[rest];
    digits += DIGITS[threshold + ((rest - threshold) % (BASE - threshold))];
    rest = Math.floor((rest - threshold) / (BASE - threshold));
  }
}

function adaptBias(delta: number, handled: number, isFirst: boolean): number {
  let rest = Math.floor(delta / (isFirst ? 700 : 2));
  rest += Math.floor(rest / handled);
  let k = 0;
  for (; rest > 455; k += BASE) rest = Math.floor(rest / 35);
  return k + Math.floor((BASE * rest) / (rest + 38));
}
