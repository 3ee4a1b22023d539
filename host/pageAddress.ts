import { pathToFileURL } from 'node:url';

/** The address of the page bundle with a window's route. A development server may stand in for the built page. */
export function buildRendererAppUrl(
  page: { file: string; devServer: string | null },
  hash = '#/boot',
  query: Record<string, string> = {},
): string {
  const values = new URLSearchParams(query).toString();
  const address = page.devServer ? `${page.devServer}/` : pathToFileURL(page.file).href;
  return `${address}${values && `?${values}`}${hash}`;
}
