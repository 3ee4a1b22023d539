import { existsSync, readFileSync } from 'node:fs';
import type { MenuEntry } from '../types.ts';
import type { Variants } from './bus.ts';

/** An entry as panels know it. */
export interface MenuNode {
  id: number;
  properties: Variants;
  children: MenuNode[];
}

export interface MenuLayout {
  root: MenuNode;
  /** What a click on the entry of this number does. */
  clicks: Map<number, () => void>;
}

/**
 * A menu as panels read it. Numbers go on from `lastId`, so that a click on an entry of an older menu, which may
 * still be open, never means another entry.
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
      // A single underscore would mark the next letter as the entry's key.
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

/** The entry of this number, wherever it stands. */
export function findNode(node: MenuNode, id: number): MenuNode | null {
  if (node.id === id) return node;
  for (const child of node.children) {
    const found = findNode(child, id);
    if (found) return found;
  }
  return null;
}

/** A PNG file, or its twin with twice the pixels. */
function readIcon(file: string, dense: boolean): Buffer | null {
  const twin = file.replace(/\.png$/, '@2x.png');
  const best = dense && existsSync(twin) ? twin : file;
  return existsSync(best) ? readFileSync(best) : null;
}
