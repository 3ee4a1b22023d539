export interface Ipv4Form {
  octets: number[];
  /** Written in any other way than as four plain decimal numbers. */
  disguised: boolean;
}

/** The address that a browser reads from a host made of numbers, some of them perhaps octal or hexadecimal. */
export function parseIpv4Forms(labels: readonly string[]): Ipv4Form | null {
  if (labels.length < 1 || labels.length > 4) return null;
  const parts = labels.map(parsePart);
  const last = parts.pop();
  if (last === undefined || Number.isNaN(last) || last >= 256 ** (4 - parts.length)) return null;
  if (!parts.every((part) => part <= 255)) return null;
  const rest = Array.from(
    { length: 4 - parts.length },
    (_, at) => Math.floor(last / 256 ** (3 - parts.length - at)) % 256,
  );
  const isPlain = labels.length === 4 && !labels.some((label) => /^0./.test(label));
  return { octets: [...parts, ...rest], disguised: !isPlain };
}

/** NaN for what is no number. */
function parsePart(label: string): number {
  const [digits, base, allowed] = /^0x/i.test(label)
    ? ([label.slice(2), 16, /^[+-]?[\da-f]+$/i] as const)
    : /^0./.test(label)
      ? ([label, 8, /^[+-]?[0-7]+$/] as const)
      : ([label, 10, /^[+-]?\d+$/] as const);
  const value = allowed.test(digits) ? Number.parseInt(digits, base) : Number.NaN;
  return value < 0 ? Number.NaN : value;
}

/** In a home, a company, or on this very computer. */
export function isPrivateIpv4([a = 0, b = 0]: readonly number[]): boolean {
  return (
    a === 10 ||
    a === 127 ||
    a === 0 ||
    (a === 169 && b === 254) ||
    (a === 172 && b >= 16 && b <= 31) ||
    (a === 192 && b === 168) ||
    (a === 100 && b >= 64 && b <= 127)
  );
}
