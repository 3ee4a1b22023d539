import { pathToFileURL } from 'node:url';

/** The address of the page bundle with a window's route. A development server may stand in for the built page. */
export function buildRendererAppUrl(
  from: { page: string; devServer: string | null },
  hash = '#/boot',
  query: Record<string, string> = {},
): string {
  const values = new URLSearchParams(query).toString();
  const page = from.devServer ? `${from.devServer}/` : pathToFileURL(from.page).href;
  return `${page}${values && `?${values}`}${hash}`;
}
