/**
 * What was copied, in one line, and with the links that its words hide: a mail's "your bank" and even its
 * "https://bank.example" may lead anywhere. Each link stands as "<https://...>" behind its words.
 */
export function pastedText(plain: string, html: string): string {
  let written = '';
  let rest = inOneLine(plain);
  for (const link of new DOMParser().parseFromString(html, 'text/html').links) {
    const words = inOneLine(link.textContent).trim();
    const isWebLink = /^\s*https?:/i.test(link.getAttribute('href') ?? '');
    if (!isWebLink || withoutScheme(words) === withoutScheme(link.href)) continue;
    const at = rest.indexOf(words);
    const end = at < 0 ? 0 : at + words.length;
    written += `${rest.slice(0, end)} <${link.href}>`;
    rest = rest.slice(end);
  }
  return written + rest;
}

/** A field of one line would join the last word of a line with the first of the next. */
const inOneLine = (text: string): string => text.replace(/\s+/g, ' ');
const withoutScheme = (link: string): string => link.replace(/^https?:\/\/|\/$/gi, '');

/** Fails when the clipboard may not be read. */
export async function readPastedText(): Promise<string> {
  const [item] = await navigator.clipboard.read();
  const read = async (type: string) => (item?.types.includes(type) ? (await item.getType(type)).text() : '');
  return pastedText(await read('text/plain'), await read('text/html'));
}
