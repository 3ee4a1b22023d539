/** Which endings are public, and which part of a name somebody registered: the rules of publicsuffix.org. */

export interface SuffixMatch {
  /** The registered name: the public suffix and the one label before it; null for a public suffix itself. */
  owner: string | null;
  suffix: string;
  /** The suffix belongs to a company that lets others name sites under it, not to a registry. */
  isPrivate: boolean;
}

export interface PublicSuffixList {
  /** Takes lower-case labels in Unicode; null when one is empty. */
  match(labels: readonly string[]): SuffixMatch | null;
  /** The name is an ending of a registry, such as "com" or "co.uk". */
  isTopLevelDomain(name: string): boolean;
}

const LINE_ENDS = /[\n\v\f\r\x85\u2028\u2029]/;

export function parsePublicSuffixList(text: string): PublicSuffixList {
  /** rule -> whether it is of the private section */
  const plain = new Map<string, boolean>();
  const wildcards = new Map<string, boolean>();
  const exceptions = new Set<string>();
  let isPrivate = false;
  let longest = 1;
  for (const line of text.split(LINE_ENDS)) {
    const trimmed = line.trim();
    if (trimmed.startsWith('//')) {
      isPrivate ||= trimmed.includes('===BEGIN PRIVATE DOMAINS===');
      continue;
    }
    const rule = trimmed.split(' ', 1)[0]?.toLowerCase();
    if (!rule) continue;
    longest = Math.max(longest, rule.split('.').length);
    if (rule.startsWith('!')) exceptions.add(rule.slice(1));
    else if (rule.startsWith('*.')) wildcards.set(rule.slice(2), isPrivate);
    else plain.set(rule, isPrivate);
  }

  /** Where the suffix begins, by the longest rule that fits. */
  function findSuffix(labels: readonly string[]): { start: number; isPrivate: boolean } {
    const last = labels.length - 1;
    for (let start = Math.max(0, labels.length - longest); start <= last; start++) {
      const candidate = labels.slice(start).join('.');
      const wildcard = start < last ? wildcards.get(labels.slice(start + 1).join('.')) : undefined;
      if (exceptions.has(candidate)) return { start: start + 1, isPrivate: wildcard ?? false };
      const section = plain.get(candidate) ?? wildcard;
      if (section !== undefined) return { start, isPrivate: section };
    }
    return { start: last, isPrivate: false };
  }

  return {
    match(labels) {
      if (labels.length === 0 || labels.includes('')) return null;
      const { start, isPrivate } = findSuffix(labels);
      const owner = start > 0 ? labels.slice(start - 1).join('.') : null;
      return { owner, suffix: labels.slice(start).join('.'), isPrivate };
    },
    isTopLevelDomain: (name) => plain.get(name) === false,
  };
}
