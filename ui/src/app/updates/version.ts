import { bridgeFunction } from '../bridge.ts';

/** The client's version, or "Unknown" in every language if the host has none. */
export async function readAppVersion(): Promise<string> {
  const getAppVersion = bridgeFunction('getAppVersion', 'The page bridge is unavailable.');
  return (await getAppVersion()).trim() || 'Unknown';
}

/** The numbers in a version. */
const versionParts = (version: string): number[] => (version.match(/\d+/g) ?? ['0']).map(Number);

export function isNewerVersion(version: string, than: string): boolean {
  const [parts, others] = [versionParts(version), versionParts(than)];
  for (let at = 0; at < Math.max(parts.length, others.length); at++) {
    const difference = (parts[at] ?? 0) - (others[at] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return false;
}
