/** Requests for the settings that the backend stores. Their errors can be shown to the user. */
import { isTrueText, plainText } from '../plainText.ts';
import { fetchEndpoint, fetchEndpointRecord, refusalText } from '../requests.ts';

export async function fetchAutoConnect() {
  const autoConnect = isTrueText((await fetchEndpointRecord('GET /get_auto_connect')).auto_connect);
  const silentAutoConnect =
    autoConnect && isTrueText((await fetchEndpointRecord('GET /get_silent_auto_connection')).silent_auto_connection);
  return { autoConnect, silentAutoConnect };
}
export const setAutoConnect = (on: boolean) => fetchEndpoint('POST /auto_connect', { json: { auto_connect: on } });
export const setSilentAutoConnect = (on: boolean) =>
  fetchEndpoint('POST /silent_auto_connection', { json: { silent_auto_connection: on } });

export async function fetchAdapterDrivers() {
  const { selected, adapters } = await fetchEndpointRecord('GET /get_adapter_driver');
  const states: Record<string, boolean> = {};
  for (const adapter of Array.isArray(adapters) ? adapters : []) {
    const id = plainText(adapter?.id);
    if (id) states[id] = Boolean(adapter.available);
  }
  return { selectedDriver: String(selected ?? ''), states };
}
export const setAdapterDriver = (id: string) =>
  fetchEndpoint('POST /post_adapter_driver', { json: { adapter: id.trim() } });

export const fetchStatisticsSharing = async () =>
  isTrueText((await fetchEndpointRecord('GET /get_statistics_switch')).status);
export const setStatisticsSharing = (on: boolean) =>
  fetchEndpoint('POST /toggle_statistics_generator', { json: { status: on ? 'True' : 'False' } });

export const fetchUsbPortsDisabled = async () =>
  readUsbPortState((await fetchEndpointRecord('GET /get_usb_port_config')).usb_config_status) === 'disabled';

function readUsbPortState(value: unknown): 'enabled' | 'disabled' {
  const state = plainText(value).toLowerCase();
  if (state === 'enabled' || state === 'disabled') return state;
  throw new Error('Invalid USB driver setting returned by backend.');
}

export async function setUsbPortsDisabled(disabled: boolean): Promise<void> {
  const answer = await fetchEndpointRecord('POST /post_usb_port_config', {
    json: { usb_port_config: disabled ? 'disabled' : 'enabled' },
  });
  if (answer.status !== 'done') throw new Error(refusalText(answer, 'Unable to update USB driver settings.'));
}

export const fetchIsAdmin = async () => isTrueText((await fetchEndpointRecord('GET /is_admin')).admin);

export const changePxdsServer = (url: string) =>
  fetchEndpointRecord('POST /change_pxds_server', { json: { change_pxds_server: url.trim() } });
