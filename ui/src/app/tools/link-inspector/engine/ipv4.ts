export interface Ipv4Form {
  octets: number[];
  /** Not written as four plain decimal numbers. */
  disguised: boolean;
}

/** Reads the IP address in a host that consists of numbers, as browsers do. The numbers can be octal or hexadecimal. */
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

/** NaN if the label is not a number. */
function parsePart(label: string): number {
  const [digits, base, allowed] = /^0x/i.test(label)
    ? ([label.slice(2), 16, /^[+-]?[\da-f]+$/i] as const)
    : /^0./.test(label)
      ? ([label, 8, /^[+-]?[0-7]+$/] as const)
      : ([label, 10, /^[+-]?\d+$/] as const);
  const value = allowed.test(digits) ? Number.parseInt(digits, base) : Number.NaN;
  return value < 0 ? Number.NaN : value;
}

/** Addresses of home and company networks, and of this computer. */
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
