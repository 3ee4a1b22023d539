/** The start-up data: the access profiles, the connection logs, and the selected profile. */
import { fetchEndpointRecord, readTwice } from '../requests.ts';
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

/** Replaces the data if it cannot be loaded and there is no account. */
export const NOTHING_LOADED: LoadedStartup = { appVariables: { all_user_data: [], edit_email: '' }, logs: [] };

export async function requestStartupData(): Promise<LoadedStartup> {
  return {
    appVariables: await fetchEndpointRecord('GET /get_main_app_variables'),
    logs: await fetchConnectionLogs(),
  };
}

export const fetchStartupData = (): Promise<LoadedStartup> => readTwice(requestStartupData);

export function buildStartupData({ appVariables, logs }: LoadedStartup): StartupData {
  const queryProfiles = readQueryParams();
  const bootstrap = resolveBootstrapSelection(appVariables, logs, queryProfiles);
  return { status: 'ready', error: '', appVariables, logs, queryProfiles, bootstrap };
}

/** The query of the window's address, which contains the result of a directory sign-in. */
export function readQueryParams(search: string = window.location.search): WindowQuery {
  const query = new URLSearchParams(search);
  const unquoted = (value: string) => value.replace(/^"/, '').replace(/"$/, '');
  return Object.fromEntries([...query.keys()].map((name) => [name, query.getAll(name).map(unquoted)]));
}

/** After a directory sign-in, the user first has to choose a profile. */
export const startPageForSelection = ({ queryAction }: BootstrapSelection, page: PageKey): PageKey =>
  queryAction === 'none' ? page : 'profile';

/** Removes the result of a directory sign-in. */
export function clearQueryProfiles(data: StartupData): StartupData {
  if (data.bootstrap.queryAction === 'none' && Object.keys(data.queryProfiles).length === 0) return data;
  return { ...data, queryProfiles: {}, bootstrap: { ...data.bootstrap, queryAction: 'none', queryProfiles: [] } };
}
