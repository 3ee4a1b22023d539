import { pathToFileURL } from 'node:url';

/** The address of a route in the page bundle, either of the built file or on a development server. */
export function buildRendererAppUrl(
  page: { file: string; devServer: string | null },
  hash = '#/boot',
  query: Record<string, string> = {},
): string {
  const values = new URLSearchParams(query).toString();
  const address = page.devServer ? `${page.devServer}/` : pathToFileURL(page.file).href;
  return `${address}${values && `?${values}`}${hash}`;
}
