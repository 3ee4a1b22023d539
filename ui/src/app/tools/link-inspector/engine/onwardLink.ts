/** Finds the link within a link, to which the site may redirect. */
import { percentDecoded } from './text.ts';

interface OnwardLink {
  link: string;
  /**
   * The link is where a program awaits the user after signing in (OAuth). Services only return to addresses that were
   * registered with them.
   */
  isSignInReturn: boolean;
  /** The path and query without the link, whose words are about another site. */
  ownPart: string;
}

export const findOnwardLink = (pathPart: string): OnwardLink | null => wrappedLink(pathPart) ?? linkInQuery(pathPart);

/** Mail filters, newsletters and page caches have forms of their own for the links that they wrap. */
const WRAPPED_LINKS = [
  // "/v3/__https://example.com/__;!!code" and "/v2/___https://example.com/___.code"
  /^\/v\d\/(?:r\d+\/)?_{2,3}(https?:\/.*?)(?:_{2,3}[;.]|$)/i,
  // "/code/https%3A%2F%2Fexample.com%2F"
  /^[^?#]*?\/(https?(?::|%3a)%2f%2f[^/?#]+)/i,
  // "/amp/s/example.com/"
  /^\/amp\/s\/([^/?#]+\.[^/?#]+\/.*)/,
  // "/track/click/12/example.com" and "/3s/example.com%2Fpage/code"
  /^\/(?:track\/click\/\d+|3s)\/([^/?#]+\.[^/?#]+)/,
  // Only the site's name is in "/s/code?domain=example.com".
  /^\/s\/[^/?#]+\?domain=([^&#]+)/,
];

function wrappedLink(pathPart: string): OnwardLink | null {
  const written = WRAPPED_LINKS.map((form) => form.exec(pathPart)?.[1]).find(Boolean);
  if (!written) return null;
  // The first form has "*" for "%".
  const link = written.includes('/') ? written.replaceAll('*', '%') : percentDecoded(written);
  return { link, isSignInReturn: false, ownPart: pathPart.replace(written, '') };
}

const IGNORED_BY_BROWSERS = /^[\0- ]+|[\t\n\r]/g;
/** Redirects to "//example.com" also lead to another site, and browsers accept both kinds of slashes. */
const TO_ANOTHER_SITE = /^(https?:)?[/\\]{2}(?=[^/\\])/i;

/** The names of standards, which sign-in pages mention in their queries, only look like links. */
const STANDARD = /^https?:\/\/(www\.w3\.org|specs\.openid\.net|schemas\.xmlsoap\.org)\//;

function linkInQuery(pathPart: string): OnwardLink | null {
  const query = pathPart
    .slice(pathPart.indexOf('?') + 1)
    .split('#')
    .find(Boolean);
  if (!pathPart.includes('?') || !query) return null;
  for (const piece of query.split('&')) {
    if (!piece.includes('=')) continue;
    const written = piece.slice(piece.indexOf('=') + 1).replaceAll('+', ' ');
    const once = percentDecoded(written);
    // Some links are encoded twice. Decoding others twice could turn a part of their host into a fragment.
    const value = [once, percentDecoded(once), decodedLink(once)]
      .map((text) => text.replace(IGNORED_BY_BROWSERS, ''))
      .find((text) => TO_ANOTHER_SITE.test(text));
    if (!value || STANDARD.test(value)) continue;
    const link = value.replace(TO_ANOTHER_SITE, (_, scheme = 'https:') => `${scheme}//`);
    if (piece.startsWith('redirect_uri=') && /(^|&)client_id=/.test(query)) {
      // The path often names the service that one signs in with, as imitations do. So does the rest of the query.
      const site = link.replace(/(?<=\/\/[^/\\?#]*)[/\\?#].*/, '');
      return { link: site, isSignInReturn: true, ownPart: pathPart.split('?', 1)[0] ?? '' };
    }
    return { link, isSignInReturn: false, ownPart: pathPart.replace(piece, '') };
  }
  return null;
}

/** Decodes links such as "https-3A__example.com_", and those in Base64, which then start with "aHR0c". */
function decodedLink(text: string): string {
  if (/^https?-3A__/.test(text)) {
    return percentDecoded(text.replaceAll('_', '/').replace(/-(?=[\dA-F]{2})/g, '%'));
  }
  const base64 = /^(?:a1)?(aHR0c[\w+/-]+)/.exec(text)?.[1]?.replaceAll('-', '+').replaceAll('_', '/');
  return base64 && base64.length % 4 !== 1 ? percentDecoded(atob(base64)) : '';
}
