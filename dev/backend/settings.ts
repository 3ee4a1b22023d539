import type { SettingsCalls } from '../../contract/endpoints/settings.ts';
import type { Routes } from './feature.ts';
import { Refusal } from './world.ts';

const ADAPTERS = [
  { id: 'tun', available: true },
  { id: 'tap', available: true },
  { id: 'ovpn-dco', available: false },
];

interface Settings {
  autoConnect: boolean;
  silentAutoConnect: boolean;
  adapter: string;
  shareStatistics: boolean;
  usbPorts: 'enabled' | 'disabled';
  admin: boolean;
  certificateServer: string;
}

export const stored = (): Settings => ({
  autoConnect: false,
  silentAutoConnect: false,
  adapter: 'tun',
  shareStatistics: true,
  usbPorts: 'enabled',
  admin: false,
  certificateServer: 'https://certificates.acme.example',
});

export const routes: Routes<SettingsCalls> = {
  'GET /get_auto_connect': ({ store }) => ({ auto_connect: store.settings.autoConnect }),
  'POST /auto_connect'({ store: { settings } }, { json }) {
    settings.autoConnect = json.auto_connect;
    settings.silentAutoConnect &&= settings.autoConnect;
  },

  'GET /get_silent_auto_connection': ({ store }) => ({ silent_auto_connection: store.settings.silentAutoConnect }),
  'POST /silent_auto_connection'({ store }, { json }) {
    store.settings.silentAutoConnect = json.silent_auto_connection;
  },

  'GET /get_adapter_driver': ({ store }) => ({ selected: store.settings.adapter, adapters: ADAPTERS }),
  'POST /post_adapter_driver'({ store }, { json }) {
    const adapter = ADAPTERS.find(({ id }) => id === json.adapter);
    if (!adapter?.available) throw new Refusal(400, 'This network adapter is not available on this computer.');
    store.settings.adapter = adapter.id;
  },

  'GET /get_statistics_switch': ({ store }) => ({ status: store.settings.shareStatistics ? 'True' : 'False' }),
  'POST /toggle_statistics_generator'({ store }, { json }) {
    store.settings.shareStatistics = json.status === 'True';
  },

  'GET /get_usb_port_config': ({ store }) => ({ usb_config_status: store.settings.usbPorts }),
  'POST /post_usb_port_config'({ store }, { json }) {
    store.settings.usbPorts = json.usb_port_config;
    return { status: 'done' };
  },

  'GET /is_admin': ({ store }) => ({ admin: store.settings.admin }),
  'POST /change_pxds_server'({ store }, { json }) {
    store.settings.certificateServer = json.change_pxds_server;
    return { success: true };
  },
};
