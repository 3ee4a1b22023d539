/** Inspects the path and the query of an address. */
import type { LinkFinding } from '../../findings/findings.ts';
import { linkFinding } from './linkFinding.ts';
import { graphemes, hasFewerGraphemes, percentDecoded } from './text.ts';

/** Empty if the system is unknown. */
export type LinkPlatform = 'windows' | 'mac' | 'linux' | '';

/** If an extension belongs to several systems, findings name the first one. */
const PROGRAM_ENDINGS = [
  {
    system: 'windows',
    name: 'Windows',
    endings: ['exe', 'msi', 'msix', 'appx', 'scr', 'bat', 'cmd', 'vbs', 'ps1', 'hta', 'jar'],
  },
  { system: 'linux', name: 'Linux', endings: ['sh', 'run', 'deb', 'rpm', 'appimage', 'jar'] },
  { system: 'mac', name: 'macOS', endings: ['dmg', 'pkg'] },
];

export function pathFindings(pathPart: string, platform: LinkPlatform): LinkFinding[] {
  const path = pathPart.split(/[?#]/, 1)[0] ?? '';
  const findings = hasManyEscapes(path) ? [linkFinding('encodedPath', 'notice', 'eye-off')] : [];
  const file = percentDecoded(path).split('/').findLast(Boolean) ?? '';
  const ending = file.includes('.') ? (file.split('.').findLast(Boolean) ?? '').toLowerCase() : '';
  const download = downloadFinding(ending, platform);
  return download ? [...findings, download] : findings;
}

/**
 * Each escape consists of three characters. Letters of other alphabets don't count: browsers escape them in every
 * address that is copied.
 */
function hasManyEscapes(path: string): boolean {
  if (!path.includes('%') || hasFewerGraphemes(path, 25)) return false;
  const escapes = path.match(/%[0-7]/g) ?? [];
  return (escapes.length * 3) / graphemes(path).length > 0.3;
}

function downloadFinding(ending: string, platform: LinkPlatform): LinkFinding | null {
  switch (ending) {
    case 'mobileconfig':
      return linkFinding('profile', 'danger', 'cog');
    case 'ipa':
      return linkFinding('download', platform ? 'notice' : 'warning', 'app-window', {
        title: 'titleIpa',
        detail: 'detailIpa',
      });
    case 'apk':
      return linkFinding('download', 'notice', 'app-window', { title: 'titleApk', detail: 'detailApk' });
    case 'zip':
    case 'rar':
    case '7z':
      return linkFinding('download', 'notice', 'file-archive', { title: 'titleArchive', detail: 'detailArchive' });
    default:
      return programFinding(ending, platform);
  }
}

function programFinding(ending: string, platform: LinkPlatform): LinkFinding | null {
  const makers = PROGRAM_ENDINGS.filter(({ endings }) => endings.includes(ending));
  const [first] = makers;
  if (!first) return null;
  if (!platform)
    return linkFinding('download', 'notice', 'monitor', { title: 'titleProgram', detail: 'detailProgram' });
  if (makers.some(({ system }) => system === platform)) {
    return linkFinding('download', 'warning', 'monitor', { title: 'titleProgramHere', detail: 'detailProgramHere' });
  }
  const args = { system: first.name };
  const texts = { title: 'titleProgramElsewhere', detail: 'detailProgramElsewhere' } as const;
  return linkFinding('download', 'notice', 'monitor', { ...texts, args });
}

const IGNORED_BY_BROWSERS = /^[\0- ]+|[\t\n\r]/g;
/** Redirects to "//example.com" also lead to another site. Browsers accept both kinds of slashes, and any number. */
const TO_ANOTHER_SITE = /^(?:(https?:)[/\\]*|[/\\]{2,})(?=[^/\\\s])/i;

/** Google also leads to any site after "/amp/s/" (https) and "/amp/" (http). */
const GOOGLE_AMP = /^\/?amp\/(?:s\/(?=[^/]+\.)|(?=[^/]+\.[a-z]+\/))/i;

/** The names of standards, which sign-in pages mention in their queries, only look like links. */
const STANDARD = /^https?:\/\/(www\.w3\.org|specs\.openid\.net|schemas\.xmlsoap\.org)\//;
/** So do the names of what a program wants to use after signing in. */
const NAMES_ACCESS = /^(scope|acr_values|resource|audience|wtrealm|openid\.realm)=/;

interface OnwardLink {
  link: string;
  /** The link is where a program awaits the user after signing in (OAuth). */
  isSignInReturn: boolean;
}

/** Finds the links in an address. The site may redirect to any of them, whatever their parameters are called. */
export function onwardLinks(pathPart: string): OnwardLink[] {
  const pathEnd = pathPart.search(/[?#]|$/);
  const parameters = pathPart.slice(pathEnd + 1).split(/[&#]/);
  const isSignIn = parameters.some((parameter) => parameter.startsWith('client_id='));
  return [linkInPath(pathPart.slice(0, pathEnd)), ...parameters].flatMap((parameter) => {
    const link = NAMES_ACCESS.test(parameter) ? null : readLink(parameter.replace(/^[^=:/]*=/, ''));
    if (!link) return [];
    const isSignInReturn = isSignIn && parameter.startsWith('redirect_uri=');
    // Its path often names the service that one signs in with, as imitations do.
    return { link: isSignInReturn ? link.replace(/(?<=\/\/[^/\\?#]*)[/\\?#].*/, '') : link, isSignInReturn };
  });
}

/** Mail filters and advertisements write links into the path. The Internet Archive does too, but shows its own copies. */
function linkInPath(path: string): string {
  if (/^\/web\/\d/.test(path)) return '';
  const text = percentDecoded(path);
  return GOOGLE_AMP.test(text) ? text : text.slice(text.search(/https?:\/|$/i));
}

function readLink(written: string): string | null {
  const once = percentDecoded(written.replaceAll('+', ' '));
  // Some links are encoded twice. Decoding others twice could turn a part of their host into a fragment.
  const twice = percentDecoded(once);
  const value = [once, twice, fromBase64(once), fromJson(twice), fromProofpoint(once)]
    .map((text) => text.replace(IGNORED_BY_BROWSERS, '').replace(GOOGLE_AMP, 'https://'))
    .find((text) => TO_ANOTHER_SITE.test(text));
  if (!value || STANDARD.test(value)) return null;
  return value.replace(TO_ANOTHER_SITE, (_, scheme = 'https:') => `${scheme}//`);
}

/** "aHR0" stands for "http". Bing adds "a1" in front. */
const fromBase64 = (text: string): string =>
  text.replace(/^(?:a1)?(aHR0(?:[\w/-]{4})*(?:[\w/-]{2,3})?).*/s, (_, link: string) =>
    atob(link.replaceAll('-', '+').replaceAll('_', '/')),
  );

/** "https-3A__shop-2D1.example_x" stands for "https://shop-1.example/x". */
const fromProofpoint = (text: string): string =>
  /^https?-3A__/.test(text) ? percentDecoded(text.replaceAll('-', '%').replaceAll('_', '/')) : text;

/** Microsoft's newsletters contain links such as {"TargetUrl":"https://example.com"}. */
const fromJson = (text: string): string => text.replace(/^\{"\w+":"([^"]*).*/s, '$1');
