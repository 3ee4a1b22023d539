import { type Call, Refusal, textOf, type World } from './world.ts';

const ADAPTERS = [
  { id: 'tun', available: true },
  { id: 'tap', available: true },
  { id: 'ovpn-dco', available: false },
];

export const readAutoConnect = ({ store }: World) => ({ auto_connect: store.settings.autoConnect });
export const readSilentAutoConnect = ({ store }: World) => ({
  silent_auto_connection: store.settings.silentAutoConnect,
});
export const readAdapters = ({ store }: World) => ({ selected: store.settings.adapter, adapters: ADAPTERS });
export const readStatistics = ({ store }: World) => ({ status: store.settings.shareStatistics ? 'True' : 'False' });
export const readUsbPorts = ({ store }: World) => ({ usb_config_status: store.settings.usbPorts });
export const readAdmin = ({ store }: World) => ({ admin: store.settings.admin });

export function setAutoConnect({ store: { settings } }: World, { json }: Call) {
  settings.autoConnect = json.auto_connect === true;
  settings.silentAutoConnect &&= settings.autoConnect;
  return { ok: true };
}

export function setSilentAutoConnect({ store }: World, { json }: Call) {
  store.settings.silentAutoConnect = json.silent_auto_connection === true;
  return { ok: true };
}

export function setAdapter({ store }: World, { json }: Call) {
  const adapter = ADAPTERS.find(({ id }) => id === json.adapter);
  if (!adapter?.available) throw new Refusal(400, 'This network adapter is not available on this computer.');
  store.settings.adapter = adapter.id;
  return { ok: true };
}

export function setStatistics({ store }: World, { json }: Call) {
  store.settings.shareStatistics = json.status === 'True';
  return { ok: true };
}

export function setUsbPorts({ store }: World, { json }: Call) {
  store.settings.usbPorts = textOf(json.usb_port_config);
  return { status: 'done' };
}

export function setCertificateServer({ store }: World, { json }: Call) {
  store.settings.certificateServer = textOf(json.change_pxds_server);
  return { success: true };
}
