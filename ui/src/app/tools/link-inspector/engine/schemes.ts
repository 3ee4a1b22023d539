/** Inspects the kind of a link, regardless of where it leads. */
import type { LinkFinding } from '../../findings/findings.ts';
import { linkFinding } from './linkFinding.ts';
import { percentDecodeStrict } from './text.ts';

const NON_WEB_SCHEMES: ReadonlySet<string> = new Set([
  ...['javascript', 'vbscript', 'data', 'mailto', 'tel', 'telprompt', 'sms', 'smsto'],
  ...['facetime', 'facetime-audio', 'geo', 'blob', 'about'],
]);

const COIN_SCHEMES: ReadonlySet<string> = new Set([
  ...['bitcoin', 'ethereum', 'litecoin', 'monero', 'dogecoin'],
  ...['bitcoincash', 'solana', 'tron', 'ripple', 'cardano'],
]);

const WEB_SCHEMES: ReadonlySet<string> = new Set(['http', 'https']);
export const isWebScheme = (scheme: string): boolean => WEB_SCHEMES.has(scheme);

const isHostless = (scheme: string): boolean => NON_WEB_SCHEMES.has(scheme) || COIN_SCHEMES.has(scheme);
/** Browsers find the host of a web address after any number of slashes, even without one. */
export const leadsToHost = (scheme: string, rest: string): boolean =>
  isWebScheme(scheme) || (rest.startsWith('//') && !isHostless(scheme));

/** Distinguishes links from paths on a drive, hosts with a port, and words before a colon. */
export function hasLinkScheme(token: string): boolean {
  const scheme = /^([a-z][a-z\d+.-]+):/i.exec(token)?.[1]?.toLowerCase();
  if (!scheme) return false;
  const rest = token.slice(scheme.length + 1);
  return isWebScheme(scheme) ? /[^/\\]/.test(rest) : rest.startsWith('//') || isHostless(scheme);
}

/** For links with a host. */
export function schemeFindings(scheme: string): LinkFinding[] {
  switch (scheme) {
    case 'https':
      return [linkFinding('https', 'info', 'lock')];
    case 'http':
      return [linkFinding('http', 'notice', 'lock-open')];
    case 'itms-services':
      return [linkFinding('appInstall', 'danger', 'download')];
    case 'file':
      return [linkFinding('file', 'danger', 'file')];
    case 'ftp':
    case 'ftps':
    case 'sftp':
      return [linkFinding('ftp', 'notice', 'hard-drive')];
    default:
      return [opensApp(scheme)];
  }
}

/** For links without a host. Slashes at the start of `afterColon` have no meaning. */
export function nonWebSchemeFindings(scheme: string, afterColon: string): LinkFinding[] {
  const rest = afterColon.replace(/^\/\//, '');
  const args = { target: percentDecodeStrict(rest.split('?').find(Boolean) ?? rest) ?? rest };
  if (COIN_SCHEMES.has(scheme)) return [linkFinding('crypto', 'warning', 'bitcoin', { args })];
  switch (scheme) {
    case 'javascript':
    case 'vbscript':
      return [linkFinding('script', 'danger', 'code-xml')];
    case 'data':
      return [linkFinding('data', 'danger', 'file-text')];
    case 'mailto':
      return [linkFinding('mailto', 'info', 'mail', { args })];
    case 'tel':
    case 'telprompt':
      return [linkFinding('tel', 'info', 'phone', { args })];
    case 'sms':
    case 'smsto':
      return [linkFinding('sms', 'info', 'message-circle', { args })];
    case 'geo':
      return [linkFinding('geo', 'info', 'map-pin', { args })];
    default:
      return [opensApp(scheme)];
  }
}

const opensApp = (scheme: string) => linkFinding('appScheme', 'notice', 'app-window', { args: { scheme } });
