/** The alerts of real-time protection. Some of them need a decision of the user. */
import type { SecurityAlertAction } from '../../../../../contract/endpoints/protectionRules.ts';
import type { SecurityAlert } from '../../../../../contract/index.ts';
import type { Clock } from '../../clock.ts';
import { asText } from '../../requests.ts';
import { shownError } from '../../shownError.ts';
import { createStore, type Readable } from '../../store.ts';
import { sendSecurityAlertAction } from '../../tools/protection-rules/protectionRulesRequests.ts';

export interface ShownAlert {
  id: string;
  verdict: string;
  engine: string;
  path: string;
  reason: string;
  /** The user is asked what to do. */
  actionable: boolean;
  /** The user's decision, while it is carried out. */
  decision?: SecurityAlertAction | null;
  /** Why the last decision could not be carried out. */
  failure?: string;
}

export interface SecurityAlerts extends Readable<readonly ShownAlert[]> {
  add(alert: SecurityAlert): void;
  decide(id: string, action: SecurityAlertAction): Promise<void>;
  remove(id: string): void;
}

const MAX_SECURITY_ALERTS = 6;
/** Alerts that need no decision disappear after this time without changes. */
const ALERT_AUTO_DISMISS_MS = 9000;

export function createSecurityAlerts(clock: Clock): SecurityAlerts {
  const { getState, setState, subscribe } = createStore<readonly ShownAlert[]>([]);
  let stopWaiting = () => {};

  function show(alerts: readonly ShownAlert[]): void {
    stopWaiting();
    setState(alerts);
    if (alerts.some(({ actionable }) => !actionable)) {
      stopWaiting = clock.after(ALERT_AUTO_DISMISS_MS, () => show(getState().filter(({ actionable }) => actionable)));
    }
  }
  const change = (id: string, changes: Partial<ShownAlert>) =>
    show(getState().map((alert) => (alert.id === id ? { ...alert, ...changes } : alert)));
  const remove = (id: string) => show(getState().filter((alert) => alert.id !== id));

  return {
    getState,
    subscribe,
    add(sent) {
      const alert = readAlert(sent);
      if (!alert.id || getState().some(({ id }) => id === alert.id)) return;
      show([...getState(), alert].slice(-MAX_SECURITY_ALERTS));
    },
    async decide(id, action) {
      change(id, { decision: action });
      try {
        await sendSecurityAlertAction(id, action, clock);
        remove(id);
      } catch (error) {
        change(id, { decision: null, failure: shownError(error) });
      }
    },
    remove,
  };
}

const readAlert = ({ id, verdict, engine, path, reason, actionable }: SecurityAlert): ShownAlert => ({
  id: asText(id),
  verdict: asText(verdict),
  engine: asText(engine),
  path: asText(path),
  reason: asText(reason),
  actionable: Boolean(actionable),
});

/** Accepts paths of both Linux and Windows. */
export const alertFileName = (path: string): string => path.split(/[\\/]/).at(-1) ?? '';

/** The folder of a path; the middle of a long one is left out. */
export function alertFolderText(path: string): string {
  const separator = path.includes('\\') ? '\\' : '/';
  const folders = path.split(/[\\/]/).slice(0, -1);
  const shown = folders.length > 4 ? [...folders.slice(0, 2), '…', ...folders.slice(-2)] : folders;
  return shown.join(separator);
}
