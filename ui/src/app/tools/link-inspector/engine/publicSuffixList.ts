/** Finds the registered part of a name, by the rules of publicsuffix.org. */

export interface SuffixMatch {
  /** The registered name, which is the public suffix and the label before it. Null if there is only a suffix. */
  owner: string | null;
  suffix: string;
  /** The suffix belongs to a company whose customers can create sites under it, and not to a registry. */
  isPrivate: boolean;
}

export interface PublicSuffixList {
  /** Expects lower-case labels in Unicode. Returns null if one of them is empty. */
  match(labels: readonly string[]): SuffixMatch | null;
  /** Whether the name is the ending of a registry, such as "com" or "co.uk". */
  isTopLevelDomain(name: string): boolean;
}

const LINE_ENDS = /[\n\v\f\r\x85\u2028\u2029]/;

export function parsePublicSuffixList(text: string): PublicSuffixList {
  /** Whether each rule belongs to the private section. */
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

  /** Finds the start of the suffix with the longest matching rule. */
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
