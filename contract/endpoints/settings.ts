export interface SettingsCalls {
  'GET /get_auto_connect': () => { auto_connect: boolean };
  'POST /auto_connect': (sent: { json: { auto_connect: boolean } }) => void;
  'GET /get_silent_auto_connection': () => { silent_auto_connection: boolean };
  'POST /silent_auto_connection': (sent: { json: { silent_auto_connection: boolean } }) => void;
  'GET /get_adapter_driver': () => { selected: string; adapters: { id: string; available: boolean }[] };
  'POST /post_adapter_driver': (sent: { json: { adapter: string } }) => void;
  'GET /get_statistics_switch': () => { status: 'True' | 'False' };
  'POST /toggle_statistics_generator': (sent: { json: { status: 'True' | 'False' } }) => void;
  'GET /get_usb_port_config': () => { usb_config_status: 'enabled' | 'disabled' };
  'POST /post_usb_port_config': (sent: { json: { usb_port_config: 'enabled' | 'disabled' } }) => { status: string };
  'GET /is_admin': () => { admin: boolean };
  /** When `success` is a string, it is shown to the user. */
  'POST /change_pxds_server': (sent: { json: { change_pxds_server: string } }) => { success: boolean | string };
}
