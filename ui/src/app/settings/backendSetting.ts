/** A setting that the backend keeps: read when the settings are opened, and changed with its consent. */
import { t } from 'i18next';
import type { TextKey } from '../i18n.ts';
import { shownError } from '../shownError.ts';

export interface SettingState {
  loading: boolean;
  loaded: boolean;
  error: string;
}

interface SettingRecord<Values> {
  get(): Values & SettingState;
  change(changes: Partial<Values> | Partial<SettingState>): void;
}

interface SettingRules<Values> {
  read(): Promise<Partial<Values>>;
  loadFailed: TextKey;
  /** What the record says when no change is under way. */
  settled: Partial<Values>;
  /** What it says when it could not be read, if the last value must not stand. */
  unreadable?: Partial<Values>;
}

interface SettingChange<Values> {
  /** Shown at once, and taken back when the backend refuses. */
  now: Partial<Values>;
  /** Shown once the backend has done it. */
  done?: Partial<Values>;
  send(): Promise<unknown>;
  /** Said when the backend gives no reason. */
  failed: string;
  onEnd(tone: 'success' | 'error'): void;
}

interface BackendSetting<Values> {
  load(): Promise<void>;
  /** False when the backend refused, and when the setting is busy. */
  change(change: SettingChange<Values>): Promise<boolean>;
}

export function createBackendSetting<Values>(
  record: SettingRecord<Values>,
  { read, loadFailed, settled, unreadable = {} }: SettingRules<Values>,
): BackendSetting<Values> {
  let lastLoad = 0;
  // A load and a change never overlap, so that no answer brings back what has just been changed.
  let changing = false;

  return {
    async load() {
      if (changing) return;
      const load = ++lastLoad;
      const end = (values: Partial<Values>, error = '') => {
        if (load === lastLoad) record.change({ ...values, loading: false, loaded: true, error });
      };
      record.change({ loading: true, error: '' });
      try {
        end(await read());
      } catch (error) {
        end(unreadable, shownError(error, t(loadFailed)));
      }
    },
    async change({ now, done, send, failed, onEnd }) {
      const before = record.get();
      if (before.loading || changing) return false;
      changing = true;
      record.change({ ...now, error: '' });
      try {
        await send();
        record.change({ ...done, ...settled });
        onEnd('success');
        return true;
      } catch (error) {
        record.change({ ...before, ...settled, loaded: true, error: shownError(error, failed) });
        onEnd('error');
        return false;
      } finally {
        changing = false;
      }
    },
  };
}
