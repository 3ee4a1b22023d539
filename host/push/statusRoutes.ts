import type {
  BackendRecord,
  OwnTextName,
  PushChannel,
  PushPayloads,
  QkdStatusEvent,
  UpdateDownloadEvent,
} from '../../contract/index.ts';
import { numberOf, recordOf, textOf } from '../fields.ts';
import { sanitizeNotificationText } from '../noticeText.ts';

/** What the host itself can do in response to a push; `act` in a `PushStep` names one of these. */
export interface PushActions {
  updateVpnShellState(state: string, abort: boolean): void;
  showNativeNotification(title: OwnTextName, body: unknown): void;
  showLinkInspectorFor(link: unknown): void;
  showToolFor(tool: unknown): void;
  reloadMainWindow(): void;
  receiveZivraPolicy(message: BackendRecord): void;
  zivraLinkLost(): void;
  startOScreenCapture(sessionId: string, maxWidth: number, maxHeight: number): void;
  stopOScreenCapture(sessionId: string): void;
  handleRdpSessionEvent(event: BackendRecord): void;
  rememberRosterNames(roster: unknown): void;
  tellTransferStatus(status: QkdStatusEvent): void;
}

export type PushStep =
  | { [C in PushChannel]: { send: C; payload: PushPayloads[C] } }[PushChannel]
  | { [A in keyof PushActions]: { act: A; args: Parameters<PushActions[A]> } }[keyof PushActions];

const MAX_REASON_LENGTH = 600;
const MAX_LIVE_LOG_LINES = 200;
const DEFAULT_CAPTURE = { width: 1920, height: 1080 };

/** Decides what to do with a message on the VPN status socket. Unknown messages are ignored. */
export function routeStatusMessage(message: BackendRecord, ts: number): PushStep[] {
  const socket = { source: 'socket', ts } as const;
  const update = updateReport(message, 'vxrnetworksvpnstatus', ts);
  if (update) return [{ send: 'update-download-event', payload: update }];

  const { type } = message;
  const notification = recordOf(message.notification);
  if (type === 'notification' && notification) {
    const text = sanitizeNotificationText(notification.message);
    return [{ send: 'notification-created', payload: { ...notification, message: text, ...socket } }];
  }
  const alert = recordOf(message.alert);
  if (type === 'security-alert' && alert) return [{ send: 'security-alert', payload: { ...alert, ts } }];
  if (type === 'rdp-session') return routeSessionEvent(withPlainNames(recordOf(message.payload) ?? message), ts);
  if (type === 'widget_entries_changed') {
    const payload = { widgetId: textOf(message.widgetId) || 'password-vault', ...socket, ts: numberOf(message.ts, ts) };
    return [{ send: 'widget-entries-changed', payload }];
  }
  if (type === 'inspect_link') return [{ act: 'showLinkInspectorFor', args: [message.link] }];
  if (type === 'open_tool') return [{ act: 'showToolFor', args: [message.tool] }];
  if (type === 'page_refresh') return [{ act: 'reloadMainWindow', args: [] }];
  if (type === 'refresh_app_variables') return [{ send: 'refresh-app-variables', payload: { ts } }];
  if (type === 'rdp_policy_changed') {
    const payload = {
      blocked: Boolean(message.blocked),
      state: textOf(message.state),
      ...(typeof message.terminal_blocked === 'boolean' && { terminal_blocked: message.terminal_blocked }),
      terminal_state: textOf(message.terminal_state),
      ...socket,
    };
    return [{ send: 'rdp-policy-changed', payload }];
  }
  if (type === 'zivra_policy') return [{ act: 'receiveZivraPolicy', args: [message] }];
  if (type === 'zivra_link_lost') return [{ act: 'zivraLinkLost', args: [] }];
  if (type === 'totp_qr' && message.b64) return [{ send: 'totp-qr', payload: { b64: textOf(message.b64), ts } }];

  const traffic = recordOf(message.vpn_traffic);
  if (traffic) {
    const payload = {
      totalUpload: numberOf(traffic.total_upload, 0),
      totalDownload: numberOf(traffic.total_download, 0),
      ...socket,
      ts: numberOf(traffic.ts, ts),
    };
    return [{ send: 'vpn-traffic', payload }];
  }
  if (type === 'live_logs' && Array.isArray(message.lines)) {
    const payload = {
      contextKey: textOf(message.context_key),
      profile: textOf(message.profile),
      lineCount: numberOf(message.line_count, 0),
      lines: message.lines.slice(-MAX_LIVE_LOG_LINES),
      logAvailable: Boolean(message.log_available),
      ...socket,
      ts: numberOf(message.ts, ts),
    };
    return [{ send: 'vpn-live-logs', payload }];
  }
  if (message.checkvpnstatus) {
    const state = textOf(message.checkvpnstatus).toLowerCase();
    const abort = message.abort === true;
    const reason = typeof message.reason === 'string' ? message.reason.slice(0, MAX_REASON_LENGTH) : '';
    return [
      { send: 'vpn-status', payload: { state, abort, reason, ...socket } },
      { act: 'updateVpnShellState', args: [state, abort] },
    ];
  }
  if (message.qkd_receive) {
    return [{ send: 'vpn-status', payload: { qkd_receive: textOf(message.qkd_receive), ...socket } }];
  }
  if (message.send_qkd_answer) {
    const text = textOf(message.send_qkd_answer);
    // The list of colleagues is also pushed in a message of its own.
    if (isQkdRosterStatus(text)) return [];
    const prompt = message.qkd_prompt;
    const payload = {
      message: text,
      role: textOf(message.qkd_role),
      ...(typeof prompt === 'string' && prompt && { closed_prompt: prompt }),
      ...socket,
    };
    return [{ act: 'tellTransferStatus', args: [payload] }];
  }
  if (message.users_update) {
    return [
      { act: 'rememberRosterNames', args: [message.users_update] },
      { send: 'users_update', payload: { users: message.users_update, ...socket } },
    ];
  }
  if (message.certificate) {
    return [
      { act: 'showNativeNotification', args: ['notifications.desktop.newCertificate', message.certificate] },
      { send: 'refresh-app-variables', payload: { ts } },
    ];
  }
  return [];
}

function routeSessionEvent(event: BackendRecord, ts: number): PushStep[] {
  const sessionId = textOf(event.session_id);
  switch (event.type) {
    case 'oscreen_capture_start': {
      const width = numberOf(event.max_width, 0) || DEFAULT_CAPTURE.width;
      const height = numberOf(event.max_height, 0) || DEFAULT_CAPTURE.height;
      return [{ act: 'startOScreenCapture', args: [sessionId, width, height] }];
    }
    case 'oscreen_capture_stop':
      return [{ act: 'stopOScreenCapture', args: [sessionId] }];
    default:
      return [
        { send: 'rdp-session', payload: { ...event, ts, source: 'socket' } },
        { act: 'handleRdpSessionEvent', args: [event] },
      ];
  }
}

/** Removes misleading characters from names that others have chosen, since the user decides by them whom to let in. */
function withPlainNames(event: BackendRecord): BackendRecord {
  const names = ['from_email', 'from_device_id'].filter((name) => name in event);
  return { ...event, ...Object.fromEntries(names.map((name) => [name, sanitizeNotificationText(event[name])])) };
}

/** The update event for the pages, or null if the message is not about an update. */
export function updateReport(message: BackendRecord, source: string, ts: number): UpdateDownloadEvent | null {
  return message.update_download || message.update_install ? { ...message, source, ts } : null;
}

function isQkdRosterStatus(text: string): boolean {
  return /^(USER_LIST|users_update):/.test(text);
}
