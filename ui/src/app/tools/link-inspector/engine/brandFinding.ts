/** Finds out whether a site belongs to a brand, or imitates one. */
import { type Concern, concernRank, type LinkFinding } from '../../findings/findings.ts';
import { type BrandRecord, BrandTable, UNRELATED_SITES } from './brands.ts';
import { CHEAP_ENDINGS, isGovernmentEnding } from './endings.ts';
import { linkFinding } from './linkFinding.ts';
import { lookalikeSkeleton } from './lookalikes.ts';
import { firstLabel, looksRandomName, nameTokens } from './names.ts';
import { DELIVERY_WORDS, SIGN_IN_WORDS } from './scamWords.ts';
import { isSelfService, isSharedPage, type TenantMatch } from './tenants.ts';
import { graphemes, hasFewerGraphemes, isAlphabetic, pathWords } from './text.ts';

/** A site with a registered name. */
type OwnedSite = TenantMatch & { owner: string };

const isLong = (keyword: string): boolean => keyword.length >= 6;
const lastLabel = (name: string): string => name.slice(name.lastIndexOf('.') + 1);

export function brandFinding(site: OwnedSite, subdomains: readonly string[], pathPart: string): LinkFinding | null {
  const { owner } = site;
  if (UNRELATED_SITES.has(owner)) return null;
  const official = BrandTable.find((brand) => isOfficialBrandDomain(brand, site));
  if (official) {
    const host = [...subdomains, owner].join('.');
    if (isSharedPage(owner, host, pathPart)) {
      // The addresses of other shared pages consist of codes, or of the names of files.
      const name = host === 'sites.google.com' && /^\/view\/([^/?#]+)/.exec(pathPart)?.[1];
      const imitation = name ? worstImitation({ ...site, owner: `${name}.${host}` }, [], pathPart) : null;
      if (imitation && imitation.args.brand !== official.name) {
        return { ...imitation, args: { ...imitation.args, owner: `${host}/view/${name}` } };
      }
      const texts = { title: 'titlePage', detail: 'detailPage' } as const;
      return linkFinding('platform', 'info', 'users', { ...texts, args: { brand: official.name, host } });
    }
    const [title, detail] = official.government
      ? (['titleOfficialGovernment', 'detailOfficialGovernment'] as const)
      : (['titleOfficial', 'detailOfficial'] as const);
    const args = { brand: official.name, owner };
    return linkFinding('brand', 'reassuring', 'badge-check', { title, detail, args });
  }
  if (isGovernmentEnding(site.suffix) || isBrandItself(site)) return null;
  return worstImitation(site, subdomains, pathPart);
}

function worstImitation(site: OwnedSite, subdomains: readonly string[], pathPart: string): LinkFinding | null {
  const address = readAddress(site, subdomains, pathPart);
  let worst: LinkFinding | null = null;
  for (const brand of BrandTable) {
    for (const keyword of brand.keywords) {
      for (const finding of imitations(brand, keyword, address)) {
        if (!worst || concernRank(finding.concern) > concernRank(worst.concern)) worst = finding;
      }
    }
  }
  return worst;
}

/**
 * Among the customers of a service, a brand has its plain name, unless anyone can take it. SharePoint adds "-my" for the
 * files of its employees, and companies like to add "careers-".
 */
function isBrandItself({ owner, suffix, isCustomer }: OwnedSite): boolean {
  const name = firstLabel(owner).replace(/^(careers|jobs)-|-my$/, '');
  return isCustomer && !isSelfService(suffix) && BrandTable.some(({ keywords }) => keywords.includes(name));
}

function isOfficialBrandDomain(brand: BrandRecord, { owner, suffix, isPrivate }: OwnedSite): boolean {
  if (brand.domains.includes(owner)) return true;
  // Customers of a hosting company can choose any free name under its ending. Amazon's own ending also has some.
  if (isPrivate) return false;
  if (brand.domains.some((domain) => domain.startsWith('.') && owner.endsWith(domain))) return true;
  const ending = lastLabel(suffix);
  const isCountry = isAlphabetic(ending) && graphemes(ending).length === 2 && !CHEAP_ENDINGS.has(ending);
  return brand.countryDomains && isCountry && brand.keywords[0] === firstLabel(owner);
}

interface Address {
  owner: string;
  ownerName: string;
  ownerTokens: readonly string[];
  subdomainTokens: ReadonlySet<string>;
  /** Without their hyphens. */
  subdomains: readonly string[];
  /** What stands before the owner, between dots. */
  front: string;
  /** The tokens of the host's name with their skeletons, those of the owner first. */
  looks: readonly { token: string; skeleton: string }[];
  /** Those in its path that can name the site. */
  words: readonly string[];
  asksToSignIn: boolean;
  isSuspicious: boolean;
}

/** Words that contain a brand's name by chance, or differ from it by one letter. */
const ORDINARY_WORDS = /revoluti|revolt|amazonia|amazonas|telegra(f|$)|goggle|hoogle|twister|\b(e|wm)transfer/g;
const OTHER_CLOUDS = /\b(ali|dedi|digi|forti|hi|huawei|ivanti|logi|medi|multi|omni|uni)cloud/g;
const withoutOrdinaryWords = (label: string): string => label.replace(ORDINARY_WORDS, '').replace(OTHER_CLOUDS, '');

/** Sites name those through which users sign in, pay or arrive, as in "/auth/google" and "?utm_source=google". */
const SERVICES_USED = /([?&][^?&#=]*)=[^&#]*|\b(?:auth|payment)\/\w+/gi;

function readAddress({ owner, suffix, isCustomer }: OwnedSite, labels: readonly string[], pathPart: string): Address {
  const ownerName = withoutOrdinaryWords(firstLabel(owner));
  const subdomains = labels.map(withoutOrdinaryWords);
  const ownerTokens = nameTokens(ownerName);
  const subdomainTokens = new Set(subdomains.flatMap(nameTokens));
  // A company's sign-in page names the programs that it leads to.
  const asksToSignIn = !isCustomer && pathWords(pathPart).some((word) => SIGN_IN_WORDS.has(word));
  return {
    owner,
    ownerName: ownerName.replaceAll('-', ''),
    ownerTokens,
    subdomainTokens,
    subdomains: subdomains.map((label) => label.replaceAll('-', '')),
    front: `.${labels.join('.')}.`,
    looks: [...new Set([...ownerTokens, ...subdomainTokens])]
      .filter((token) => !hasFewerGraphemes(token, 2))
      .map((token) => ({ token, skeleton: lookalikeSkeleton(token) })),
    words: pathWords(pathPart.replace(SERVICES_USED, '$1')),
    asksToSignIn,
    isSuspicious:
      CHEAP_ENDINGS.has(lastLabel(suffix)) ||
      ownerTokens.some((token) => SIGN_IN_WORDS.has(token) || DELIVERY_WORDS.has(token)) ||
      looksRandomName(ownerName) ||
      asksToSignIn,
  };
}

/** The ways in which an address uses a brand's keyword, the clearest one first. */
function* imitations(brand: BrandRecord, keyword: string, address: Address): Generator<LinkFinding> {
  const { owner, ownerTokens } = address;
  // "Nos" also begins the names of French sites, such as nos-enfants.fr.
  const isPartOfName = ownerTokens.length > 1 && ownerTokens.includes(keyword) && keyword !== 'nos';
  const isInFront = brand.domains.some((domain) => address.front.includes(`.${domain}.`));
  const skeleton = skeletonOf(keyword);
  const lookalike = address.looks.find((look) => look.skeleton === skeleton && look.token !== keyword);
  const isDisguised = isLong(keyword) && lookalike;
  if (brand.common && !address.isSuspicious && !isPartOfName && !isInFront && !isDisguised) return;
  const names = { brand: brand.name, owner };
  const strength: Concern = brand.common ? 'warning' : 'danger';

  const isInSubdomain =
    address.subdomainTokens.has(keyword) ||
    (isLong(keyword) && address.subdomains.some((label) => label.includes(keyword)));
  if (isInSubdomain) {
    const texts = { title: 'titleImitates', detail: 'detailImitates' } as const;
    yield linkFinding('brand', strength, 'drama', { ...texts, args: { ...names, keyword } });
  }

  if (ownerTokens.includes(keyword) || (isLong(keyword) && address.ownerName.includes(keyword))) {
    const texts = { title: 'titleUsesName', detail: 'detailUsesName' } as const;
    yield linkFinding('brand', 'warning', 'drama', { ...texts, args: { ...names, keyword } });
  }

  if (lookalike) {
    const texts = { title: 'titleLooksLike', detail: 'detailLooksLike' } as const;
    yield linkFinding('brand', strength, 'drama', { ...texts, args: { ...names, keyword, token: lookalike.token } });
  }

  const typo =
    brand.typos &&
    !brand.common &&
    isLong(keyword) &&
    address.looks.find(({ token }) => graphemeEditDistance(token, keyword) === 1)?.token;
  if (typo) {
    const texts = { title: 'titleLooksLike', detail: 'detailTypo' } as const;
    yield linkFinding('brand', 'warning', 'drama', { ...texts, args: { ...names, keyword, token: typo } });
  }

  if (address.asksToSignIn && address.words.includes(keyword)) {
    const texts = { title: 'titleSignIn', detail: 'detailSignIn' } as const;
    yield linkFinding('brand', 'warning', 'drama', { ...texts, args: names });
  }
}

const skeletons = new Map<string, string>();
function skeletonOf(keyword: string): string {
  const skeleton = skeletons.get(keyword) ?? lookalikeSkeleton(keyword);
  skeletons.set(keyword, skeleton);
  return skeleton;
}

/**
 * The number of letters that were added, left out or changed, or 1 for two neighbours that were swapped. It is exact up
 * to 1; for texts that differ more, it is the length of the stretch from the first to the last difference.
 */
function graphemeEditDistance(a: string, b: string): number {
  const [from, to] = [graphemes(a), graphemes(b)];
  const longer = Math.max(from.length, to.length);
  const shorter = Math.min(from.length, to.length);
  if (longer - shorter > 1) return 2;
  let start = 0;
  while (start < shorter && from[start] === to[start]) start += 1;
  let end = 0;
  while (end < shorter - start && from.at(-1 - end) === to.at(-1 - end)) end += 1;
  const distance = longer - start - end;
  const isSwap = distance === 2 && from[start] === to[start + 1] && from[start + 1] === to[start];
  return isSwap ? 1 : distance;
}
