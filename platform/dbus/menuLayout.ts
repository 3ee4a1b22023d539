import { existsSync, readFileSync } from 'node:fs';
import type { MenuEntry } from '../types.ts';
import type { Variants } from './bus.ts';

/** An entry in the format of the panel. */
export interface MenuNode {
  id: number;
  properties: Variants;
  children: MenuNode[];
}

interface MenuLayout {
  root: MenuNode;
  /** The click handlers by entry id. */
  clicks: Map<number, () => void>;
}

/**
 * Converts a menu to the format of the panel. Ids continue from `lastId`, because the previous menu may still be open,
 * and clicks in it must not be mistaken for others.
 */
export function layoutMenu(entries: MenuEntry[], lastId: number, dense: boolean): MenuLayout & { lastId: number } {
  const clicks = new Map<number, () => void>();
  let id = lastId;

  const layout = (entry: MenuEntry): MenuNode => {
    id += 1;
    if (entry.type === 'separator') return { id, properties: { type: ['s', 'separator'] }, children: [] };
    if (entry.click) clicks.set(id, entry.click);
    const icon = entry.icon ? readIcon(entry.icon, dense) : null;
    const properties: Variants = {
      // A single underscore would mark the next letter as the access key.
      label: ['s', entry.label.replaceAll('_', '__')],
      enabled: ['b', entry.enabled ?? true],
      ...(icon && { 'icon-data': ['ay', icon] }),
      ...(entry.submenu && { 'children-display': ['s', 'submenu'] }),
    };
    return { id, properties, children: (entry.submenu ?? []).map(layout) };
  };
  const root = {
    id: 0,
    properties: { 'children-display': ['s', 'submenu'] },
    children: entries.map(layout),
  } satisfies MenuNode;
  return { root, clicks, lastId: id };
}

/** Finds an entry anywhere in the menu. */
export function findNode(node: MenuNode, id: number): MenuNode | null {
  if (node.id === id) return node;
  for (const child of node.children) {
    const found = findNode(child, id);
    if (found) return found;
  }
  return null;
}

/** Reads a PNG file, or its `@2x` version for dense displays. */
function readIcon(file: string, dense: boolean): Buffer | null {
  const twin = file.replace(/\.png$/, '@2x.png');
  const best = dense && existsSync(twin) ? twin : file;
  return existsSync(best) ? readFileSync(best) : null;
}
