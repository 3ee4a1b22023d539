/** The page that a PDF of images is printed from. */
import { existsSync } from 'node:fs';
import { extname } from 'node:path';
import { pathToFileURL } from 'node:url';

/** Also how many files can be picked at once. */
export const MAX_IMAGES = 30;
const IMAGE_EXTENSIONS = ['.png', '.jpg', '.jpeg', '.gif', '.webp', '.bmp'];

export const usableImages = (paths: unknown): string[] =>
  (Array.isArray(paths) ? paths.map(String) : [])
    .filter((path) => IMAGE_EXTENSIONS.includes(extname(path).toLowerCase()) && existsSync(path))
    .slice(0, MAX_IMAGES);

/** A sheet for each image. A hair smaller than the paper, or each would bring an empty one along. */
export const pageHtml = (images: string[], title: string): string => `<!doctype html>
<meta charset="utf-8">
<title>${escapeHtml(title)}</title>
<style>
  @page { size: A4; margin: 0; }
  @page wide { size: A4 landscape; margin: 0; }
  body { margin: 0; background: white; }
  div {
    display: flex; align-items: center; justify-content: center; overflow: clip; box-sizing: border-box;
    width: 595.2pt; height: 841.8pt; padding: 24pt;
  }
  div:not(:last-child) { break-after: page; }
  .wide { page: wide; width: 841.8pt; height: 595.2pt; }
  img { max-width: 100%; max-height: 100%; }
</style>
${images.map((path) => `<div><img src="${escapeHtml(pathToFileURL(path).href)}" alt=""></div>`).join('\n')}
`;

/** Lays wide images on wide sheets; tells whether each of them could be read. */
export const LAY_OUT = `[...document.images].map((image) => {
  if (image.naturalWidth > image.naturalHeight) image.parentElement.className = 'wide';
  return image.complete && image.naturalWidth > 0;
}).every(Boolean)`;

const CHARACTER_REFERENCES = new Map(
  Object.entries({ '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }),
);
const escapeHtml = (text: string): string =>
  text.replace(/[&<>"']/g, (character) => CHARACTER_REFERENCES.get(character) ?? '');

/** Without what some systems refuse in a file's name. */
export function pdfTitle(name: unknown): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are among them
  const usable = String(name || '').replace(/[\\/:*?"<>|\0-\x1f]/g, '');
  return usable.trim() || 'Images';
}
