/**
 * Converts a copied text to a single line, and shows where its links lead: words such as "your bank", and even
 * "https://bank.example", can lead anywhere. Each address is added after its words, as "<https://...>".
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

/** An input field removes line breaks, which would join the words before and after them. */
const inOneLine = (text: string): string => text.replace(/\s+/g, ' ');
const withoutScheme = (link: string): string => link.replace(/^https?:\/\/|\/$/gi, '');

/** Rejects if the page may not read the clipboard. */
export async function readPastedText(): Promise<string> {
  const [item] = await navigator.clipboard.read();
  const read = async (type: string) => (item?.types.includes(type) ? (await item.getType(type)).text() : '');
  return pastedText(await read('text/plain'), await read('text/html'));
}
