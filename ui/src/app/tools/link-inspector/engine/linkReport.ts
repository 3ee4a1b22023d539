/** Inspects a link by its text alone, without opening it. */
import { type Concern, highestConcern, type LinkFinding, sortFindings } from '../../findings/findings.ts';
import { splitAddress } from './address.ts';
import { extractLinks } from './extractLinks.ts';
import { readHost } from './host.ts';
import { linkFinding } from './linkFinding.ts';
import { firstLabel } from './names.ts';
import { findOnwardLink } from './onwardLink.ts';
import { type LinkPlatform, pathFindings } from './path.ts';
import { type PublicSuffixList, parsePublicSuffixList } from './publicSuffixList.ts';
import { hasLinkScheme, isWebScheme, leadsToHost, nonWebSchemeFindings, schemeFindings } from './schemes.ts';
import { readSite, type Site } from './site.ts';
import { percentDecoded } from './text.ts';

export interface LinkReport {
  /** Starts with "https://" if no scheme was written. */
  link: string;
  scheme: string;
  /** In Unicode. Null for links without a host, such as `mailto:`. */
  host: string | null;
  /** The "xn--" form of the host. Null if it is the same. */
  asciiHost: string | null;
  /** The registered name in the host. */
  owner: string | null;
  /** The part of the host before the owner, with its last dot. */
  ownerPrefix: string | null;
  findings: LinkFinding[];
  /** The link in this link's query, to which the site may redirect. */
  destination: LinkReport | null;
  /** The number of other links in the text. */
  otherLinks: number;
  /** The address that a browser can open, if there is one. */
  openable: string | null;
  verdict: Concern;
  isWeb: boolean;
  isShortened: boolean;
}

const DEEPEST_ONWARD_LINK = 2;
const NO_HOST = { host: null, asciiHost: null, owner: null, ownerPrefix: null, destination: null };
/** Characters that look like slashes or dots. */
const FAKE_SLASH = /[\u2215\u2044\uff0f\u29f8\u2571\u2024\ufe52]/;

const NO_RULES = parsePublicSuffixList('');

interface InspectOptions {
  publicSuffixList?: PublicSuffixList;
  platform?: LinkPlatform;
}

/** Limits the time for long texts. Honest messages contain fewer links. */
const MOST_JUDGED = 100;

/**
 * Inspects all links of a text, and returns the report on the first one, or on one with a warning: scams often mention
 * the real site as well. Null without a link.
 */
export function inspectLinkText(text: string, options: InspectOptions = {}): LinkReport | null {
  const { publicSuffixList = NO_RULES, platform = '' } = options;
  const links = extractLinks(text, publicSuffixList);
  const reports = links
    .slice(0, MOST_JUDGED)
    .map((link) => analyseLink(link, links.length - 1, 0, publicSuffixList, platform));
  const firstOf = (concern: Concern) => reports.find(({ verdict }) => verdict === concern);
  return firstOf('danger') ?? firstOf('warning') ?? reports[0] ?? null;
}

/** `depth` is 0 for links in the text, and higher for links within links. */
function analyseLink(
  written: string,
  otherLinks: number,
  depth: number,
  list: PublicSuffixList,
  platform: LinkPlatform,
): LinkReport {
  const link = hasLinkScheme(written) ? written : `https://${written}`;
  const scheme = link.slice(0, link.indexOf(':')).toLowerCase();
  const rest = link.slice(scheme.length + 1);
  if (!leadsToHost(scheme, rest)) {
    const findings = nonWebSchemeFindings(scheme, rest);
    return makeLinkReport({ link, scheme, ...NO_HOST, findings, otherLinks, openable: openableAddress(link) });
  }

  const openable = openableAddress(link);
  const parts = splitAddress(scheme, rest);
  const { userInfo, hostText, port } = parts;
  // Browsers resolve parts such as "/../", and read backslashes as slashes.
  const { pathPart } =
    isWebScheme(scheme) && openable ? splitAddress(scheme, openable.slice(scheme.length + 1)) : parts;
  const host = readHost(hostText);
  const onward = findOnwardLink(pathPart);
  const site = readSite(host, onward?.ownPart ?? pathPart, list);
  const findings = schemeFindings(scheme);
  if (userInfo) {
    const args = { userinfo: percentDecoded(userInfo), host: host.name };
    findings.push(linkFinding('userinfo', 'danger', 'at-sign', { args }));
  }
  if (FAKE_SLASH.test(host.name + host.text)) findings.push(linkFinding('fakeSlash', 'danger', 'text-cursor'));
  if (host.wasEncoded) findings.push(linkFinding('encodedHost', 'notice', 'eye-off', { args: { host: host.name } }));
  findings.push(...site.findings);
  if (port !== null && port !== (scheme === 'http' ? 80 : 443)) {
    findings.push(linkFinding('port', 'notice', 'hash', { args: { port } }));
  }
  findings.push(...pathFindings(pathPart, platform));

  const target = onward && depth < DEEPEST_ONWARD_LINK ? analyseLink(onward.link, 0, depth + 1, list, platform) : null;
  // Programs on the user's own computer also wait for an answer from the sign-in page.
  const next = onward?.isSignInReturn && target?.findings.some(({ id }) => id === 'local') ? null : target;
  // The site may also forward to itself, and only from there to another site.
  const destination = next && isSameOwner(next, site) ? next.destination : next;
  if (destination) findings.push(passesOnFinding(destination, site, onward?.isSignInReturn ?? false));

  const isMalformed = isWebScheme(scheme) && !openable;
  if (isMalformed) findings.push(linkFinding('malformed', 'warning', 'text-cursor'));

  return makeLinkReport({
    link,
    scheme,
    host: host.name,
    asciiHost: host.asciiName === host.name ? null : host.asciiName,
    owner: site.owner,
    ownerPrefix: site.subdomains.length > 0 ? `${site.subdomains.join('.')}.` : null,
    // Other programs may find another site in a malformed address than the one that seems to be genuine.
    findings: sortFindings(findings).filter(({ concern }) => !isMalformed || concern !== 'reassuring'),
    destination,
    otherLinks,
    openable,
  });
}

/** A brand's sites also count as one owner, except for what its users have published there. */
function isSameOwner(one: Site | LinkReport, other: Site | LinkReport): boolean {
  const [brand, otherBrand] = [one, other].map(
    ({ findings }) => findings.find(({ id, concern }) => id === 'brand' && concern === 'reassuring')?.args.brand,
  );
  return brand === otherBrand && (brand !== undefined || (one.owner !== null && one.owner === other.owner));
}

function passesOnFinding({ owner, host, link }: LinkReport, site: Site, isSignInReturn: boolean): LinkFinding {
  // Companies often have the same name in several countries.
  const hasSameName = owner !== null && site.owner !== null && firstLabel(owner) === firstLabel(site.owner);
  const concern = isSignInReturn || hasSameName ? 'info' : 'notice';
  return linkFinding('passesOn', concern, 'forward', { args: { target: owner || host || link } });
}

export function makeLinkReport(fields: Omit<LinkReport, 'verdict' | 'isWeb' | 'isShortened'>): LinkReport {
  const { findings, destination, scheme } = fields;
  return {
    ...fields,
    verdict: highestConcern('info', ...findings.map(({ concern }) => concern), destination?.verdict),
    isWeb: isWebScheme(scheme),
    isShortened: findings.some(({ id }) => id === 'shortener'),
  };
}

/** In the browser's own form, which no other program reads differently. */
const openableAddress = (link: string): string | null => (URL.canParse(link) ? new URL(link).href : null);
