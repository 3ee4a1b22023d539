import type { LinkPlatform } from './engine/path.ts';

/** The system of this computer, on which downloaded programs would run. */
export function detectPlatform(userAgent = navigator.userAgent): LinkPlatform {
  if (/windows/i.test(userAgent)) return 'windows';
  if (/macintosh|mac os x/i.test(userAgent)) return 'mac';
  return /linux|x11/i.test(userAgent) ? 'linux' : '';
}
