/** The settings that the backend keeps. Each call throws words fit to show. */
import { asRecord, fetchEndpoint, secretHeaders } from '../requests.ts';

const get = async (path: string) => asRecord(await fetchEndpoint(path, { headers: await secretHeaders() })) ?? {};
const post = async (path: string, json: object) =>
  asRecord(await fetchEndpoint(path, { method: 'POST', headers: await secretHeaders(), json })) ?? {};

/** The backend writes JSON's true as well as Python's "True". */
const isTrueText = (value: unknown): boolean => String(value).trim().toLowerCase() === 'true';

export async function fetchAutoConnect() {
  const autoConnect = isTrueText((await get('/get_auto_connect')).auto_connect);
  const silentAutoConnect =
    autoConnect && isTrueText((await get('/get_silent_auto_connection')).silent_auto_connection);
  return { autoConnect, silentAutoConnect };
}
export const setAutoConnect = (on: boolean) => post('/auto_connect', { auto_connect: on });
export const setSilentAutoConnect = (on: boolean) => post('/silent_auto_connection', { silent_auto_connection: on });

export async function fetchAdapterDrivers() {
  const { selected, adapters } = await get('/get_adapter_driver');
  const states: Record<string, boolean> = {};
  for (const adapter of Array.isArray(adapters) ? adapters : []) {
    const id = String(adapter?.id ?? '').trim();
    if (id) states[id] = Boolean(adapter.available);
  }
  return { selectedDriver: String(selected ?? ''), states };
}
export const setAdapterDriver = (id: string) => post('/post_adapter_driver', { adapter: id.trim() });

export const fetchStatisticsSharing = async () => isTrueText((await get('/get_statistics_switch')).status);
export const setStatisticsSharing = (on: boolean) =>
  post('/toggle_statistics_generator', { status: on ? 'True' : 'False' });

export const fetchUsbPortsDisabled = async () =>
  readUsbPortState((await get('/get_usb_port_config')).usb_config_status) === 'disabled';

export function readUsbPortState(value: unknown): 'enabled' | 'disabled' {
  const state = String(value).trim().toLowerCase();
  if (state === 'enabled' || state === 'disabled') return state;
  throw new Error('Invalid USB driver setting returned by backend.');
}

export async function setUsbPortsDisabled(disabled: boolean): Promise<void> {
  const { status, error, message } = await post('/post_usb_port_config', {
    usb_port_config: disabled ? 'disabled' : 'enabled',
  });
  if (status !== 'done') throw new Error(String(error || message || 'Unable to update USB driver settings.'));
}

export const fetchIsAdmin = async () => isTrueText((await get('/is_admin')).admin);

export const changePxdsServer = (url: string) => post('/change_pxds_server', { change_pxds_server: url.trim() });
