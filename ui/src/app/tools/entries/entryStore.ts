/**
 * The entries of one tool, which the backend keeps. A change is written down in the page's storage first and brought to
 * the backend then, together with what others have changed there. So nothing hangs on an answer: neither a backend that
 * dies nor a window that closes takes anything along. All windows share both places.
 */
import { type Clock, systemClock } from '../../clock.ts';
import { PATIENCE_MS, withinPatience } from '../../patience.ts';
import { createStore, endAll, type Readable } from '../../store.ts';
import { removeWidgetValues, widgetStorageKey } from '../toolValues.ts';
import { applyChanges, type Changes, changesSince, joinChanges } from './changes.ts';
import { readBackend, writeBackend } from './entryRequests.ts';
import { inTurn } from './inTurn.ts';
import { CHANGES, forgetChanges, keepChanges, readChanges } from './keptChanges.ts';
import { inTurnWithPageStorage } from './pageStorageTurns.ts';
import { type Entries, type StoredEntry, versionOf } from './storedEntry.ts';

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
  /** Shows the changes at once, and resolves when they are safe. */
  change(changes: Changes): Promise<void>;
  /** Deletes everything for good. False when the backend could not: then all is still there. */
  clear(): Promise<boolean>;
  /** Keeps up with the other windows and with the backend, until it is ended. */
  follow(): () => void;
}

/** The page's storage takes everything, but a full disk forgets it. */
const hasRoom = async () => (await globalThis.desktopBridge?.hasStorageRoom?.().catch(() => true)) ?? true;

export function createEntryStore(widgetId: EntryToolId, clock: Clock = systemClock): EntryStore {
  const shown = createStore<Entries | null>(null);
  /** The list as the backend had it last, with the changes of which this window has heard; null before the first. */
  let known: Entries | null = null;
  /** Changes that only this window knows: the page's storage had no turn for them yet, or no room. */
  let own: Changes = new Map();
  /** The windows that show the same list. They hear of what the backend has taken. */
  let others: BroadcastChannel | null = null;

  const inTurnWithStorage = <T>(work: () => T) => inTurnWithPageStorage(widgetId, work, clock);
  const arrange = (entries: Entries) => entries.toSorted((a, b) => TIME_OF[widgetId](b) - TIME_OF[widgetId](a));

  /** What the page's storage keeps for the backend. */
  function kept(): Changes {
    const { entries, changes } = readChanges(widgetId);
    const list = known ?? entries;
    if (list) known = applyChanges(changes, list);
    return changes;
  }
  function show(): void {
    const changes = joinChanges(kept(), own);
    if (known || changes.size > 0) shown.setState(arrange(applyChanges(changes, known ?? [])));
  }
  function forget(): void {
    known = [];
    own = new Map();
    shown.setState([]);
  }

  /** Puts these in the place of what the storage keeps. False when it has no room. */
  function keep(changes: Changes): boolean {
    try {
      if (changes.size > 0) keepChanges(widgetId, arrange(applyChanges(changes, known ?? [])), changes);
      else forgetChanges(widgetId);
      return true;
    } catch {
      return false;
    }
  }

  /** False when the backend does not have everything. */
  async function exchange(): Promise<boolean> {
    const sent = await inTurnWithStorage(() => ({ kept: kept(), own }));
    const changes = joinChanges(sent.kept, sent.own);
    // Right before the list is sent: what the browser's extension adds in between is lost.
    const stored = await readBackend(widgetId, clock);
    if (!stored) return false;
    const taken = changes.size > 0 ? await writeBackend(widgetId, arrange(applyChanges(changes, stored))) : stored;
    if (!taken) return false;
    if (changes.size > 0) others?.postMessage('changed');
    await inTurnWithStorage(() => {
      const left = changesSince(sent.kept, kept());
      own = changesSince(sent.own, own);
      known = taken;
      // Without room for them the storage keeps what it has, which comes to the same list.
      keep(left);
      show();
    });
    return true;
  }

  let next: Promise<boolean> | null = null;
  /** An exchange that still waits for its turn takes along whatever comes until then. Never rejects. */
  const synchronise = () => {
    next ??= inTurn(`${widgetId}.backend`, () => {
      next = null;
      return exchange();
    }).catch(() => false);
    return next;
  };

  async function clearAll(): Promise<boolean> {
    if (!(await globalThis.desktopBridge?.clearWidgetData?.(widgetId))) return false;
    await inTurnWithStorage(() => removeWidgetValues(widgetId));
    forget();
    return true;
  }

  const store: EntryStore = {
    ...shown,
    async load() {
      show();
      await withinPatience(synchronise(), clock).catch(() => false);
      return shown.getState() !== null;
    },
    async change(changes) {
      own = joinChanges(own, changes);
      show();
      const isWritten = await inTurnWithStorage(() => {
        const isKept = own.size === 0 || keep(joinChanges(kept(), own));
        if (isKept) own = new Map();
        return isKept;
      });
      const synchronised = synchronise();
      const isSafe = isWritten && (await hasRoom());
      if (!isSafe && !(await synchronised)) throw new Error('Neither the backend nor the page could keep the change.');
    },
    clear: () =>
      inTurn(`${widgetId}.backend`, clearAll, { signal: AbortSignal.timeout(PATIENCE_MS) }).catch(() => false),
    follow() {
      const load = () => void store.load();
      const onStorage = ({ key }: StorageEvent) => key === widgetStorageKey(widgetId, CHANGES) && show();
      const channel = new BroadcastChannel(`orvex.${widgetId}`);
      channel.onmessage = load;
      others = channel;
      window.addEventListener('focus', load);
      window.addEventListener('storage', onStorage);
      return endAll([
        () => channel.close(),
        () => window.removeEventListener('focus', load),
        () => window.removeEventListener('storage', onStorage),
        globalThis.desktopBridge?.on?.('widget-entries-changed', (event) => event.widgetId === widgetId && load()),
        globalThis.desktopBridge?.on?.('widget-data-clear', (event) => event.widgetId === widgetId && forget()),
      ]);
    },
  };
  return store;
}
