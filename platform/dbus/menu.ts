import type { DefinedInterface, defineInterface } from 'dbus-native';
import type { MenuEntry } from '../types.ts';
import { findNode, layoutMenu, type MenuNode } from './menuLayout.ts';

/** The menu of a tray icon, which the panel requests and draws. */
interface BusMenu {
  definition: DefinedInterface;
  replace(entries: MenuEntry[]): void;
}

const FORMAT_VERSION = 3;

export function createBusMenu(define: typeof defineInterface, entries: MenuEntry[], dense: boolean): BusMenu {
  let menu = layoutMenu(entries, 0, dense);
  let older = menu;
  let revision = 1;

  const event = (id: number, kind: string) => {
    if (kind === 'clicked') (menu.clicks.get(id) ?? older.clicks.get(id))?.();
  };
  const definition = define({
    name: 'com.canonical.dbusmenu',
    properties: {
      Version: { type: 'u', access: 'read', value: FORMAT_VERSION },
      TextDirection: { type: 's', access: 'read', value: 'ltr' },
      Status: { type: 's', access: 'read', value: 'normal' },
      IconThemePath: { type: 'as', access: 'read', value: [] },
    },
    methods: {
      GetLayout: {
        in: { parent: 'i', depth: 'i', names: 'as' },
        out: { revision: 'u', layout: '(ia{sv}av)' },
        handler: ({ parent, depth }: { parent: number; depth: number }) => ({
          revision,
          layout: toLayout(findNode(menu.root, parent) ?? { id: parent, properties: {}, children: [] }, depth),
        }),
      },
      GetGroupProperties: {
        in: { ids: 'ai', names: 'as' },
        out: { properties: 'a(ia{sv})' },
        handler: ({ ids }: { ids: number[] }) =>
          ids.flatMap((id) => {
            const node = findNode(menu.root, id);
            return node ? [[id, Object.entries(node.properties)]] : [];
          }),
      },
      GetProperty: {
        in: { id: 'i', name: 's' },
        out: { value: 'v' },
        handler: ({ id, name }: { id: number; name: string }) => findNode(menu.root, id)?.properties[name] ?? ['s', ''],
      },
      Event: {
        in: { id: 'i', kind: 's', data: 'v', time: 'u' },
        handler: ({ id, kind }: { id: number; kind: string }) => event(id, kind),
      },
      EventGroup: {
        in: { events: 'a(isvu)' },
        out: { unknown: 'ai' },
        handler: ({ events }: { events: [number, string][] }) => {
          for (const [id, kind] of events) event(id, kind);
          return [];
        },
      },
      AboutToShow: { in: { id: 'i' }, out: { changed: 'b' }, handler: () => false },
      AboutToShowGroup: {
        in: { ids: 'ai' },
        out: { changed: 'ai', unknown: 'ai' },
        handler: () => ({ changed: [], unknown: [] }),
      },
    },
    signals: {
      LayoutUpdated: { args: { revision: 'u', parent: 'i' } },
      ItemsPropertiesUpdated: { args: { updated: 'a(ia{sv})', removed: 'a(ias)' } },
    },
  });

  return {
    definition,
    replace(next) {
      older = menu;
      menu = layoutMenu(next, menu.lastId, dense);
      revision += 1;
      definition.emit.LayoutUpdated?.(revision, 0);
    },
  };
}

/** The node with the requested number of levels below it; -1 means all. */
function toLayout({ id, properties, children }: MenuNode, depth: number): unknown[] {
  const below = depth === 0 ? [] : children.map((child) => ['(ia{sv}av)', toLayout(child, depth - 1)]);
  return [id, Object.entries(properties), below];
}
