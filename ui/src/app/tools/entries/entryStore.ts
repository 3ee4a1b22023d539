/**
 * The entries of one tool, which the backend keeps. A change is written down in the page's storage first and brought to
 * the backend then, together with what others have changed there. So nothing hangs on an answer: neither a backend that
 * dies nor a window that closes takes anything along. All windows share both places.
 */
import { type Clock, systemClock } from '../../clock.ts';
import { withinPatience } from '../../patience.ts';
import { createStore, endAll, type Readable } from '../../store.ts';
import { removeWidgetValues, widgetStorageKey } from '../toolValues.ts';
import { readBackend, writeBackend } from './entryRequests.ts';
import { inTurn } from './inTurn.ts';
import { forgetChanges, keepChanges, readChanges } from './keptChanges.ts';
import {
  applyChange,
  type ChangedList,
  isSameList,
  mergeEntries,
  type StoredEntry,
  versionOf,
} from './mergeEntries.ts';

type Entries = readonly StoredEntry[];
type Change = (entries: Entries) => Entries;

/** By which time each tool orders its entries, newest first. */
const TIME_OF = {
  'password-vault': ({ createdAt = 0 }: StoredEntry) => createdAt,
  'secure-notes': versionOf,
};
export type EntryToolId = keyof typeof TIME_OF;

/** Null until somebody could say what there is. */
export interface EntryStore extends Readable<Entries | null> {
  /** Brings the list up to date. False when there is none yet, and nobody could say. */
  load(): Promise<boolean>;
  /** Shows the change at once, and resolves when it is safe. */
  change(change: Change): Promise<void>;
  /** Deletes everything for good. False when the backend could not: then all is still there. */
  clear(): Promise<boolean>;
  /** Keeps up with the other windows and with the backend, until it is ended. */
  follow(): () => void;
}

/** The page's storage takes everything, but a full disk forgets it. */
const hasRoom = async () => (await globalThis.desktopBridge?.hasStorageRoom?.().catch(() => true)) ?? true;

export function createEntryStore(widgetId: EntryToolId, clock: Clock = systemClock): EntryStore {
  const shown = createStore<Entries | null>(null);
  /** The list as all windows had it last, without the changes below. */
  let known: Entries | null = null;
  /** Changes for which the page's storage had no room. */
  let unwritten: Change[] = [];

  const arrange = (entries: Entries) => entries.toSorted((a, b) => TIME_OF[widgetId](b) - TIME_OF[widgetId](a));
  const show = (entries: Entries | null | undefined) => entries && shown.setState(arrange(entries));

  const unchanged = (): ChangedList => ({ entries: known ?? [], base: known ?? [], removed: [] });
  /** What the backend may not have yet, without and with the changes that only this window knows. */
  const pending = () => {
    const kept = readChanges(widgetId);
    if (kept) known = kept.entries;
    const all = unwritten.length > 0 ? unwritten.reduce(applyChange, kept ?? unchanged()) : kept;
    return { kept, all, count: unwritten.length };
  };
  const forget = () => {
    known = [];
    unwritten = [];
    show([]);
  };

  /** One window at a time brings its changes to the backend, and only then the storage is free for a moment's work. */
  const inTurnWithBackend = <T>(work: () => Promise<T>) => inTurn(`${widgetId}.backend`, work);
  const inTurnWithStorage = <T>(work: () => T) => inTurn(`${widgetId}.storage`, work);

  /** False when the backend does not have everything. */
  async function exchange(): Promise<boolean> {
    const stored = await readBackend(widgetId, clock);
    const { kept, all, count } = await inTurnWithStorage(pending);
    if (!stored) {
      show(all?.entries);
      return false;
    }
    const merged = all ? arrange(mergeEntries(all, stored)) : stored;
    const taken = isSameList(merged, stored) ? stored : await writeBackend(widgetId, merged);
    if (!taken) return false;
    await inTurnWithStorage(() => {
      known = taken;
      unwritten = unwritten.slice(count);
      settle(kept, taken);
      show(pending().all?.entries ?? taken);
    });
    return true;
  }

  /** The backend has what was kept. What came to it meanwhile stays, as a change of the backend's new list. */
  function settle(kept: ChangedList | null, taken: Entries): void {
    const latest = readChanges(widgetId);
    if (!latest) return;
    if (JSON.stringify(latest) === JSON.stringify(kept)) forgetChanges(widgetId);
    else if (kept) {
      const ids = new Set(taken.map(({ id }) => id));
      const entries = mergeEntries({ ...latest, base: kept.entries }, taken);
      const removed = latest.removed.filter(([id]) => ids.has(id));
      try {
        keepChanges(widgetId, { entries, base: taken, removed });
      } catch {
        // As it stands, it comes to the same list.
      }
    }
  }

  let next: Promise<boolean> | null = null;
  /** An exchange that still waits for its turn takes along whatever comes until then. Never rejects. */
  const synchronise = () => {
    next ??= inTurnWithBackend(() => {
      next = null;
      return exchange();
    }).catch(() => false);
    return next;
  };

  const store: EntryStore = {
    ...shown,
    async load() {
      show(pending().all?.entries);
      await withinPatience(synchronise(), clock).catch(() => false);
      return shown.getState() !== null;
    },
    async change(change) {
      const isWritten = await inTurnWithStorage(() => {
        const changed = applyChange(pending().all ?? unchanged(), change);
        show(changed.entries);
        try {
          keepChanges(widgetId, changed);
          unwritten = [];
          return true;
        } catch {
          unwritten.push(change);
          return false;
        }
      });
      const synchronised = synchronise();
      const isSafe = isWritten && (await hasRoom());
      if (!isSafe && !(await synchronised)) throw new Error('Neither the backend nor the page could keep the change.');
    },
    clear: () =>
      inTurnWithBackend(async () => {
        const cleared = await Promise.resolve(globalThis.desktopBridge?.clearWidgetData?.(widgetId)).catch(() => false);
        if (!cleared) return false;
        await inTurnWithStorage(() => removeWidgetValues(widgetId));
        forget();
        return true;
      }),
    follow() {
      const load = () => void store.load();
      const onStorage = ({ key, newValue }: StorageEvent) => {
        if (key !== widgetStorageKey(widgetId, 'entries')) return;
        if (newValue === null) load();
        else show(pending().all?.entries);
      };
      window.addEventListener('focus', load);
      window.addEventListener('storage', onStorage);
      return endAll([
        () => window.removeEventListener('focus', load),
        () => window.removeEventListener('storage', onStorage),
        globalThis.desktopBridge?.on?.('widget-entries-changed', (event) => event.widgetId === widgetId && load()),
        globalThis.desktopBridge?.on?.('widget-data-clear', (event) => event.widgetId === widgetId && forget()),
      ]);
    },
  };
  return store;
}
