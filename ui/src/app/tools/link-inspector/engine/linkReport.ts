/** What a link says about itself, without being opened. */
import { type Concern, highestConcern, type LinkFinding, sortFindings } from '../../findings/findings.ts';
import { splitAddress } from './address.ts';
import { extractLinks } from './extractLinks.ts';
import { type LinkHost, readHost } from './host.ts';
import { linkFinding } from './linkFinding.ts';
import { type LinkPlatform, onwardLinkParameter, pathFindings } from './path.ts';
import { type PublicSuffixList, parsePublicSuffixList } from './publicSuffixList.ts';
import { hasLinkScheme, isWebScheme, leadsToHost, nonWebSchemeFindings, schemeFindings } from './schemes.ts';
import { readSite } from './site.ts';
import { percentDecoded } from './text.ts';

export interface LinkReport {
  /** With "https://" in front when it had no scheme. */
  link: string;
  scheme: string;
  /** In Unicode; null for a link that leads to no host, as `mailto:` does. */
  host: string | null;
  /** The host's "xn--" form; null when it is the same. */
  asciiHost: string | null;
  /** The name that somebody registered, and what stands before it, with its last dot. */
  owner: string | null;
  ownerPrefix: string | null;
  findings: LinkFinding[];
  /** The link that this one passes on to. */
  destination: LinkReport | null;
  /** How many further links the text held. */
  otherLinks: number;
  /** The address for a browser; null when it is none. */
  openable: string | null;
  verdict: Concern;
  isWeb: boolean;
  isShortened: boolean;
}

const DEEPEST_ONWARD_LINK = 2;
const NO_HOST = { host: null, asciiHost: null, owner: null, ownerPrefix: null, destination: null };
/** Slashes and dots that are none. */
const FAKE_SLASH = /[\u2215\u2044\uff0f\u29f8\u2571\u2024\ufe52]/;

const NO_RULES = parsePublicSuffixList('');

interface InspectOptions {
  publicSuffixList?: PublicSuffixList;
  platform?: LinkPlatform;
}

/** More links than any honest message needs; each takes its time. */
const MOST_JUDGED = 100;

/**
 * Judges the first link of a text; null when it holds none. One that bears a warning goes before it: scams like to name
 * the real site, too.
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

/** `depth` is 0 for the link that the user gave. */
export function analyseLink(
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
    const openable = URL.canParse(link) ? link : null;
    return makeLinkReport({ link, scheme, ...NO_HOST, findings, otherLinks, openable });
  }

  const { userInfo, hostText, port, pathPart } = splitAddress(scheme, rest);
  const host = readHost(hostText);
  const site = readSite(host, pathPart, list);
  const findings = schemeFindings(scheme);
  if (userInfo) {
    const args = { userinfo: percentDecoded(userInfo), host: host.name };
    findings.push(linkFinding('userinfo', 'danger', 'at-sign', { args }));
  }
  if (FAKE_SLASH.test(host.name)) findings.push(linkFinding('fakeSlash', 'danger', 'text-cursor'));
  if (host.wasEncoded) findings.push(linkFinding('encodedHost', 'notice', 'eye-off', { args: { host: host.name } }));
  findings.push(...site.findings);
  if (port !== null && port !== (scheme === 'http' ? 80 : 443)) {
    findings.push(linkFinding('port', 'notice', 'hash', { args: { port } }));
  }
  findings.push(...pathFindings(pathPart, platform));

  const onward = depth < DEEPEST_ONWARD_LINK ? onwardLinkParameter(pathPart) : null;
  const next = onward && analyseLink(onward, 0, depth + 1, list, platform);
  const destination = next && (!next.owner || next.owner !== site.owner) ? next : null;
  if (onward && destination) {
    const target = destination.owner || destination.host || onward;
    findings.push(linkFinding('passesOn', 'notice', 'forward', { args: { target } }));
  }

  return makeLinkReport({
    link,
    scheme,
    host: host.name,
    asciiHost: host.asciiName === host.name ? null : host.asciiName,
    owner: site.owner,
    ownerPrefix: site.subdomains.length > 0 ? `${site.subdomains.join('.')}.` : null,
    findings: sortFindings(findings),
    destination,
    otherLinks,
    openable: openableAddress(link, host),
  });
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

function openableAddress(link: string, host: LinkHost): string | null {
  const withAsciiHost = host.text ? link.replaceAll(host.text, () => host.asciiName) : link;
  return [withAsciiHost, link, percentEncodeLink(link)].find((address) => URL.canParse(address)) ?? null;
}

const percentEncodeLink = (link: string): string =>
  encodeURI(link.replace(/\p{Surrogate}/gu, '\ufffd')).replaceAll('#', '%23');
