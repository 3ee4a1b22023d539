import type { DesktopWindow, OpenDialog } from '../types.ts';

/**
 * Opens the browser's own file dialog, for desktops without one. The window's page must have the bridge. The dialog
 * supports neither a title nor an initial folder.
 */
export async function chooseInBrowser(
  window: DesktopWindow,
  { filters = [], multiple = false }: OpenDialog & { multiple?: boolean },
): Promise<string[]> {
  const extensions = filters.flatMap((filter) => filter.extensions);
  const accept = extensions.includes('*') ? '' : extensions.map((one) => `.${one}`).join();
  return (await window.run(`new Promise((resolve) => {
    const input = document.createElement('input');
    Object.assign(input, { type: 'file', hidden: true, ...${JSON.stringify({ accept, multiple })} });
    input.onchange = input.oncancel = () => {
      input.remove();
      resolve([...input.files].map(desktopBridge.getPathForFile));
    };
    document.body.append(input);
    input.click();
  })`)) as string[];
}
