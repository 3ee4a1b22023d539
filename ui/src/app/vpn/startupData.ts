/** What the client starts with: the access profiles, the connection logs, and the choice made of them. */
import { errorText, fetchEndpointRecord } from '../requests.ts';
import type { PageKey } from '../routes.ts';
import {
  type AppVariables,
  type BootstrapSelection,
  type ConnectionLogRecord,
  EMPTY_BOOTSTRAP_SELECTION,
  resolveBootstrapSelection,
  type WindowQuery,
} from './startupSelection.ts';
import { fetchConnectionLogs } from './vpnRequests.ts';

export interface StartupData {
  status: 'idle' | 'loading' | 'ready' | 'error';
  /** What the start-up failed of. */
  error: string;
  appVariables: AppVariables | null;
  logs: ConnectionLogRecord[];
  queryProfiles: WindowQuery;
  bootstrap: BootstrapSelection;
}

export const INITIAL_STARTUP_DATA: StartupData = {
  status: 'idle',
  error: '',
  appVariables: null,
  logs: [],
  queryProfiles: {},
  bootstrap: EMPTY_BOOTSTRAP_SELECTION,
};

export interface LoadedStartup {
  appVariables: AppVariables;
  logs: ConnectionLogRecord[];
}

/** What a client without an account starts with when nothing can be loaded. */
export const NOTHING_LOADED: LoadedStartup = { appVariables: { all_user_data: [], edit_email: '' }, logs: [] };

export async function fetchStartupData(): Promise<LoadedStartup> {
  const load = async () => ({
    appVariables: await fetchEndpointRecord('GET /get_main_app_variables'),
    logs: await fetchConnectionLogs(),
  });
  return load().catch((error) => {
    if (isStartupRetryError(error)) return load();
    throw error;
  });
}

/** The backend went away under the request; the next one finds it started again. */
export function isStartupRetryError(error: unknown): boolean {
  const text = errorText(error).toLowerCase();
  return ['python ipc timeout', 'python bridge closed', 'python bridge error'].some((known) => text.includes(known));
}

export function buildStartupData({ appVariables, logs }: LoadedStartup): StartupData {
  const queryProfiles = readQueryParams();
  const bootstrap = resolveBootstrapSelection(appVariables, logs, queryProfiles);
  return { status: 'ready', error: '', appVariables, logs, queryProfiles, bootstrap };
}

/** The window's query; a directory sign-in leaves its result there. */
export function readQueryParams(search: string = window.location.search): WindowQuery {
  const query = new URLSearchParams(search);
  const unquoted = (value: string) => value.replace(/^"/, '').replace(/"$/, '');
  return Object.fromEntries([...query.keys()].map((name) => [name, query.getAll(name).map(unquoted)]));
}

/** A sign-in that left a profile to choose leads to the profiles first. */
export const startPageForSelection = ({ queryAction }: BootstrapSelection, page: PageKey): PageKey =>
  queryAction === 'none' ? page : 'profile';

/** As the data is once the profiles page, which the query was for, has been left. */
export function clearQueryProfiles(data: StartupData): StartupData {
  if (data.bootstrap.queryAction === 'none' && Object.keys(data.queryProfiles).length === 0) return data;
  return { ...data, queryProfiles: {}, bootstrap: { ...data.bootstrap, queryAction: 'none', queryProfiles: [] } };
}
