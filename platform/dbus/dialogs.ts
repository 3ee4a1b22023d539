import { statSync } from 'node:fs';
import { basename, dirname, isAbsolute } from 'node:path';
import { fileURLToPathBuffer } from 'node:url';
import { OWN_TEXTS } from '../../contract/index.ts';
import { chooseInBrowser } from '../page/chooseFiles.ts';
import { PlatformError } from '../platformError.ts';
import type { DesktopWindow, Dialogs, OpenDialog } from '../types.ts';
import type { Bus, Variants } from './bus.ts';
import { askPortal } from './portal.ts';

const NO_DIALOGS = OWN_TEXTS['common.noFileDialogs'];

/** Opens the desktop's file dialogs through its portal. `windowId` returns the X11 id of a dialog's window. */
export function createDialogs(
  session: Promise<Bus | null>,
  windowId: (window: DesktopWindow) => Promise<number>,
): Dialogs {
  const busy = new WeakSet<DesktopWindow>();
  /** Only opens one dialog per window at a time, because users click again when it takes a moment to appear. */
  async function oneFor(window: DesktopWindow | null | undefined, open: () => Promise<string[]>): Promise<string[]> {
    if (!window) return open();
    if (busy.has(window)) return [];
    busy.add(window);
    return open().finally(() => busy.delete(window));
  }

  async function ask(member: 'OpenFile' | 'SaveFile', dialog: OpenDialog, more: Variants) {
    const bus = await session;
    if (!bus) throw new PlatformError(NO_DIALOGS);
    const parent = dialog.window ? `x11:${(await windowId(dialog.window)).toString(16)}` : '';
    const options = { ...placeOptions(dialog.defaultPath, member === 'SaveFile'), ...filterOptions(dialog), ...more };
    const results = await askPortal(bus, member, parent, dialog.title ?? '', options).catch((cause) => {
      throw new PlatformError(NO_DIALOGS, { cause });
    });
    return (results?.uris as string[] | undefined)?.map(toPath) ?? [];
  }

  const openFiles: Dialogs['openFiles'] = ({ multiple = false, ...dialog }) =>
    ask('OpenFile', dialog, { multiple: ['b', multiple] }).catch((error) => {
      if (!dialog.window) throw error;
      return chooseInBrowser(dialog.window, { ...dialog, multiple });
    });
  const openFolder = (dialog: OpenDialog) => ask('OpenFile', dialog, { directory: ['b', true] });
  const saveFile = (dialog: OpenDialog) => ask('SaveFile', dialog, {});

  return {
    openFiles: (dialog) => oneFor(dialog.window, () => openFiles(dialog)),
    openFolder: async (dialog) => (await oneFor(dialog.window, () => openFolder(dialog)))[0] ?? null,
    saveFile: async (dialog) => (await oneFor(dialog.window, () => saveFile(dialog)))[0] ?? null,
  };
}

/** A name that is not UTF-8 does not fit into a text, so its file is reported as missing when it is opened. */
const toPath = (uri: string): string => fileURLToPathBuffer(uri).toString();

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

/** File dialogs distinguish "a.JPG" from "a.jpg", which users do not expect. */
const inAnyCase = (text: string): string =>
  text.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`);
