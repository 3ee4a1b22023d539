/** What the simulated backend answers: start reading here. */
import { enrol, listAccounts, removeAccount, selectGateway, switchAccount } from './accounts.ts';
import { deleteAllNotifications, deleteNotification, listNotifications } from './notifications.ts';
import {
  appVariables,
  certificateOptions,
  changeCompany,
  deleteProfile,
  deleteProfileQr,
  fetchNewCertificate,
  importProfile,
  readProfileQr,
} from './profiles.ts';
import { protectionRules, protectionStats, readSecurityReport, saveSecurityReport, scanStatus } from './protection.ts';
import * as settings from './settings.ts';
import { deleteEntries, readEntries, saveEntries } from './toolEntries.ts';
import { connect, connectionData, connectionLogs, disconnect, liveLogs } from './tunnel.ts';
import { cancelUpdate, checkUpdate, startUpdate } from './updates.ts';
import { type Call, Refusal, type World } from './world.ts';

/** Answers with a JSON value or a whole `EndpointResponse`; throws a `Refusal` to fail. */
export type Handler = (world: World, call: Call) => unknown;

export const routes: Record<string, Handler> = {
  'GET /available_accounts': listAccounts,
  'POST /client_login': enrol,
  'POST /switch_account': switchAccount,
  'POST /remove_account': removeAccount,
  'POST /select_gateway': selectGateway,

  'GET /get_main_app_variables': appVariables,
  'POST /change_company': changeCompany,
  'POST /pxds_options': certificateOptions,
  'POST /import_file': importProfile,
  'POST /get_qrcode': readProfileQr,
  'POST /delete_qrcode': deleteProfileQr,
  'GET /has_local_ad_login': () => ({ status: true }),
  'GET /start_local_ad_auth': certificateOptions,

  'POST /command_vpn': vpnCommand,
  'GET /disconnect_force': disconnect,
  'GET /check_logs': connectionLogs,
  'POST /connection_data': connectionData,
  'POST /connection_live_logs': liveLogs,

  'POST /get_notifications': listNotifications,
  'POST /delete_notification': deleteNotification,
  'POST /delete_all_notifications': deleteAllNotifications,

  'GET /get_auto_connect': settings.readAutoConnect,
  'POST /auto_connect': settings.setAutoConnect,
  'GET /get_silent_auto_connection': settings.readSilentAutoConnect,
  'POST /silent_auto_connection': settings.setSilentAutoConnect,
  'GET /get_adapter_driver': settings.readAdapters,
  'POST /post_adapter_driver': settings.setAdapter,
  'GET /get_statistics_switch': settings.readStatistics,
  'POST /toggle_statistics_generator': settings.setStatistics,
  'GET /get_usb_port_config': settings.readUsbPorts,
  'POST /post_usb_port_config': settings.setUsbPorts,
  'GET /is_admin': settings.readAdmin,
  'POST /change_pxds_server': settings.setCertificateServer,

  'GET /check_update': checkUpdate,
  'GET /start_update': startUpdate,
  'GET /cancel_update': cancelUpdate,

  'GET /widgets/entries': readEntries,
  'POST /widgets/entries': saveEntries,
  'DELETE /widgets/entries': deleteEntries,
  'GET /widgets/protection-rules/categories': protectionRules,
  'GET /widgets/protection-rules/stats': protectionStats,
  'GET /widgets/pc-scan/status': scanStatus,
  'GET /posture/report': readSecurityReport,
  'POST /posture/report': saveSecurityReport,
};

/** One path for all that is done with a profile. */
function vpnCommand(world: World, call: Call) {
  if (call.json.fetchnewcert) return fetchNewCertificate(world, call);
  if (call.json.action === 'connect') return connect(world, call);
  if (call.json.action === 'disconnect') return disconnect(world);
  if (call.json.action === 'delete') return deleteProfile(world, call);
  throw new Refusal(400, 'Unknown command.');
}

/** Work that a real backend asks a server for, in milliseconds. */
export const WORKING_TIMES: Record<string, number> = {
  '/client_login': 1200,
  '/switch_account': 600,
  '/pxds_options': 800,
  '/start_local_ad_auth': 800,
  '/command_vpn': 150,
  '/disconnect_force': 350,
  '/check_update': 700,
};
