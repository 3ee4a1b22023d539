import { statSync } from 'node:fs';
import { basename, dirname, isAbsolute } from 'node:path';
import { fileURLToPath } from 'node:url';
import { PlatformError } from '../platformError.ts';
import type { DesktopWindow, Dialogs, OpenDialog } from '../types.ts';
import type { Bus, Variants } from './bus.ts';
import { askPortal } from './portal.ts';

/** The desktop's own file dialogs, through its portal; `windowId` names the window that a dialog belongs to. */
export function createDialogs(
  session: Promise<Bus | null>,
  windowId: (window: DesktopWindow) => Promise<number>,
): Dialogs {
  async function ask(member: 'OpenFile' | 'SaveFile', dialog: OpenDialog, more: Variants) {
    const bus = await session;
    if (!bus) throw new PlatformError('The desktop offers no file dialogs: no session bus.');
    const parent = dialog.window ? `x11:${(await windowId(dialog.window)).toString(16)}` : '';
    const options = { ...placeOptions(dialog.defaultPath, member === 'SaveFile'), ...filterOptions(dialog), ...more };
    const results = await askPortal(bus, member, parent, dialog.title ?? '', options).catch((error: Error) => {
      throw new PlatformError(`The desktop offers no file dialogs (xdg-desktop-portal): ${error.message}`);
    });
    return (results?.uris as string[] | undefined)?.map((uri) => fileURLToPath(uri)) ?? [];
  }

  return {
    openFiles: ({ multiple = false, ...dialog }) => ask('OpenFile', dialog, { multiple: ['b', multiple] }),
    openFolder: async (dialog) => (await ask('OpenFile', dialog, { directory: ['b', true] }))[0] ?? null,
    saveFile: async (dialog) => (await ask('SaveFile', dialog, {}))[0] ?? null,
  };
}

function placeOptions(path: string | undefined, saving: boolean): Variants {
  if (!path) return {};
  const isFolder = statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;
  const folder = Buffer.from(`${isFolder ? path : dirname(path)}\0`);
  return {
    ...(isAbsolute(path) && { current_folder: ['ay', folder] }),
    ...(saving && !isFolder && { current_name: ['s', basename(path)] }),
  };
}

function filterOptions({ filters = [] }: OpenDialog): Variants {
  const GLOB = 0;
  const patterns = (extensions: string[]) => extensions.map((one) => [GLOB, one === '*' ? '*' : `*.${inAnyCase(one)}`]);
  if (filters.length === 0) return {};
  return { filters: ['a(sa(us))', filters.map(({ name, extensions }) => [name, patterns(extensions)])] };
}

/** File dialogs tell "a.JPG" from "a.jpg", as cameras and people do not. */
const inAnyCase = (text: string): string =>
  text.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`);
