interface TlsTarget {
  host: string;
  port: number;
}

const MAX_LENGTH = 2048;

/** Parses the host name or address that the user has entered; null if it is invalid. */
export function parseTarget(typed: string): TlsTarget | null {
  const text = typed.trim();
  const address = text.includes('://') ? text : `https://${text}`;
  if (!text || /\s/.test(text) || text.length > MAX_LENGTH || !URL.canParse(address)) return null;
  const { hostname, port: written } = new URL(address);
  const host = hostname.toLowerCase().replace(/\.$/, '');
  const port = written ? Number(written) : 443;
  const isSite = (host.includes('.') && !host.startsWith('[')) || host === 'localhost';
  return isSite && port > 0 ? { host, port } : null;
}
