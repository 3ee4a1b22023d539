/** Whether both addresses refer to the same document, ignoring the query and the fragment. */
export function isSamePage(a: string, b: string): boolean {
  if (!URL.canParse(a) || !URL.canParse(b)) return false;
  const [one, other] = [new URL(a), new URL(b)];
  return one.protocol === other.protocol && one.host === other.host && one.pathname === other.pathname;
}
