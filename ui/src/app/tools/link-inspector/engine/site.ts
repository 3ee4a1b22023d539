/** Finds out who owns the site of a host, and what is suspicious about its name. */
import { concernRank, type LinkFinding } from '../../findings/findings.ts';
import { brandFinding } from './brandFinding.ts';
import { CHEAP_ENDINGS, FILE_LIKE_ENDINGS, isGovernmentEnding, ORDINARY_ENDINGS } from './endings.ts';
import type { LinkHost } from './host.ts';
import { type Ipv4Form, isPrivateIpv4, parseIpv4Forms } from './ipv4.ts';
import { linkFinding } from './linkFinding.ts';
import { idnFinding } from './lookalikes.ts';
import { firstLabel, looksRandomName, scamWordInName } from './names.ts';
import type { PublicSuffixList } from './publicSuffixList.ts';
import { SIGN_IN_WORDS } from './scamWords.ts';
import { isShortLink, leadsToOwnPages } from './shorteners.ts';
import { matchTenant, type TenantMatch } from './tenants.ts';
import { pathWords } from './text.ts';

export interface Site {
  /** The registered name. Null for IP addresses, local names and plain domain endings. */
  owner: string | null;
  /** The labels before the owner's name. */
  subdomains: readonly string[];
  findings: LinkFinding[];
}

export function readSite(host: LinkHost, pathPart: string, list: PublicSuffixList): Site {
  const findings: LinkFinding[] = [];
  const withoutOwner: Site = { owner: null, subdomains: [], findings };
  const address = parseIpv4Forms(host.rawLabels);
  if (address || host.name.startsWith('[')) {
    findings.push(ipHostFinding(host.name, address));
    return withoutOwner;
  }
  if (/^localhost$|\.(local|lan|home\.arpa|internal|localhost)$/.test(host.name)) {
    findings.push(localFinding());
    return withoutOwner;
  }
  const registered = list.match(host.labels);
  if (!registered) return withoutOwner;
  const match = matchTenant(registered, host.labels);

  const idn = idnFinding(host.labels, host.name, host.asciiName);
  if (idn) findings.push(idn);
  const { owner } = match;
  const subdomains = owner ? host.labels.slice(0, -owner.split('.').length) : [];
  const brand = owner ? brandFinding({ ...match, owner }, subdomains, pathPart) : null;
  const isOfficial = brand !== null && concernRank(brand.concern) < concernRank('notice');
  if (brand) findings.push(brand);
  if (owner && !isOfficial) findings.push(...unofficialSiteFindings({ ...match, owner }, !brand, pathPart, list));
  if (owner && isShortLink(owner, pathPart)) {
    const concern = leadsToOwnPages(host.name, pathPart) ? 'info' : 'notice';
    findings.push(linkFinding('shortener', concern, 'signpost', { args: { owner } }));
  }
  if (owner && subdomains.length >= 4)
    findings.push(linkFinding('deep', 'notice', 'indent-increase', { args: { owner } }));
  if (!isOfficial) findings.push(...endingFindings(host));
  return { owner, subdomains, findings };
}

function ipHostFinding(host: string, address: Ipv4Form | null): LinkFinding {
  if (address?.disguised) {
    const texts = { title: 'titleDisguised', detail: 'detailDisguised' } as const;
    return linkFinding('ip', 'warning', 'binary', { ...texts, args: { address: address.octets.join('.') } });
  }
  if (address && isPrivateIpv4(address.octets)) return localFinding();
  return linkFinding('ip', 'warning', 'binary', { args: { host } });
}

const localFinding = () => linkFinding('local', 'notice', 'router');

/** For sites that are not official sites of a known brand. */
function unofficialSiteFindings(
  { owner, suffix, isPrivate, isCustomer }: TenantMatch & { owner: string },
  checksForScamWords: boolean,
  pathPart: string,
  list: PublicSuffixList,
): LinkFinding[] {
  if (isGovernmentEnding(suffix)) return [];
  const findings: LinkFinding[] = [];
  if (isCustomer) return [linkFinding('platform', 'info', 'users', { args: { suffix, owner } })];
  const word = checksForScamWords && scamWordInName(owner, list);
  if (word) findings.push(linkFinding('scamName', 'warning', 'drama', { args: { owner, word } }));
  if (looksRandomName(firstLabel(owner))) {
    const asksToSignIn = pathWords(pathPart).some((text) => SIGN_IN_WORDS.has(text));
    const [concern, detail] = asksToSignIn ? (['warning', 'detailSignIn'] as const) : (['notice', 'detail'] as const);
    findings.push(linkFinding('randomName', concern, 'dice-5', { detail, args: { owner } }));
  }
  if (isPrivate && !ORDINARY_ENDINGS.has(suffix))
    findings.push(linkFinding('platform', 'notice', 'users', { args: { suffix, owner } }));
  return findings;
}

function endingFindings({ name, labels }: LinkHost): LinkFinding[] {
  const ending = labels.at(-1) ?? '';
  if (FILE_LIKE_ENDINGS.has(ending)) {
    return [linkFinding('fileEnding', 'warning', 'file-question', { args: { host: name, ending } })];
  }
  return CHEAP_ENDINGS.has(ending) ? [linkFinding('cheapEnding', 'notice', 'tag', { args: { ending } })] : [];
}
