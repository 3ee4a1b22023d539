/** Splits the address in a link into its parts, as browsers do. */
import { isWebScheme } from './schemes.ts';

interface AddressParts {
  /** The part before the "@". */
  userInfo: string;
  hostText: string;
  port: number | string | null;
  /** Path, query and fragment, as written. */
  pathPart: string;
}

/** `rest` is the part of the link after the scheme's colon. */
export function splitAddress(scheme: string, rest: string): AddressParts {
  // Browsers accept any number of slashes before the host of a web address.
  const address = rest.slice(isWebScheme(scheme) ? rest.search(/[^/\\]|$/) : 2);
  const authority = address.split(/[/?#\\]/, 1)[0] ?? '';
  const at = authority.lastIndexOf('@');
  return {
    userInfo: authority.slice(0, Math.max(at, 0)),
    ...splitPort(authority.slice(at + 1)),
    pathPart: address.slice(authority.length),
  };
}

function splitPort(hostAndPort: string): Pick<AddressParts, 'hostText' | 'port'> {
  if (hostAndPort.startsWith('[')) {
    // IPv6 addresses contain colons themselves, but only within the brackets.
    const end = hostAndPort.indexOf(']') + 1 || hostAndPort.length;
    const port = hostAndPort[end] === ':' ? readPort(hostAndPort.slice(end + 1)) : null;
    return { hostText: hostAndPort.slice(0, end), port };
  }
  const colon = hostAndPort.lastIndexOf(':');
  const portText = hostAndPort.slice(colon + 1);
  if (colon < 0 || !/^\p{N}*$/u.test(portText)) return { hostText: hostAndPort, port: null };
  return { hostText: hostAndPort.slice(0, colon), port: readPort(portText) };
}

/** Returns a string if a number would lose digits, and null for an invalid port. */
function readPort(text: string): AddressParts['port'] {
  if (!/^[+-]?\d{1,20}$/.test(text)) return null;
  const value = BigInt(text.replace('+', ''));
  if (BigInt.asIntN(64, value) !== value) return null;
  return Number.isSafeInteger(Number(value)) ? Number(value) : String(value);
}
