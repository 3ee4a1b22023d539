import { expect, test } from 'vitest';
import type { BackendRecord } from '../../contract/index.ts';
import { type PushStep, routeStatusMessage } from './statusRoutes.ts';

const ts = 1_700_000_000_000;
const socket = { source: 'socket', ts } as const;

test.each<[string, BackendRecord, PushStep[]]>([
  [
    'an update before a state',
    { update_install: true, checkvpnstatus: 'connected' },
    [
      {
        send: 'update-download-event',
        payload: { update_install: true, checkvpnstatus: 'connected', source: 'vxrnetworksvpnstatus', ts },
      },
    ],
  ],
  [
    'a notification',
    { type: 'notification', notification: { id: 4, message: `  two\n\0 lines ${'x'.repeat(500)}`, source: 'x' } },
    [
      {
        send: 'notification-created',
        payload: { id: 4, message: `two lines ${'x'.repeat(390)}`, ...socket },
      },
    ],
  ],
  [
    'a state in a notification without its object',
    { type: 'notification', checkvpnstatus: 'CONNECTED', abort: 'true', reason: 5 },
    [
      { send: 'vpn-status', payload: { state: 'connected', abort: false, reason: '', ...socket } },
      { act: 'updateVpnShellState', args: ['connected', false] },
    ],
  ],
  [
    'a forced disconnect',
    { checkvpnstatus: 'disconnected', abort: true, reason: 'r'.repeat(1000) },
    [
      { send: 'vpn-status', payload: { state: 'disconnected', abort: true, reason: 'r'.repeat(600), ...socket } },
      { act: 'updateVpnShellState', args: ['disconnected', true] },
    ],
  ],
  ['an alert', { type: 'security-alert', alert: { id: 'a' } }, [{ send: 'security-alert', payload: { id: 'a', ts } }]],
  [
    'a session event that is the message itself',
    { type: 'rdp-session', session_id: 's' },
    [
      { send: 'rdp-session', payload: { type: 'rdp-session', session_id: 's', ...socket } },
      { act: 'handleRdpSessionEvent', args: [{ type: 'rdp-session', session_id: 's' }] },
    ],
  ],
  [
    'somebody who asks under a misleading name',
    { type: 'rdp-session', payload: { from_email: ' ana\n\u2800\u3164\u202emoc.live', from_device_id: { a: 1 } } },
    [
      { send: 'rdp-session', payload: { from_email: 'ana moc.live', from_device_id: '{"a":1}', ...socket } },
      { act: 'handleRdpSessionEvent', args: [{ from_email: 'ana moc.live', from_device_id: '{"a":1}' }] },
    ],
  ],
  [
    'a capture without a width',
    { type: 'rdp-session', payload: { type: 'oscreen_capture_start', session_id: 7, max_width: 0, max_height: '720' } },
    [{ act: 'startOScreenCapture', args: ['7', 1920, 720] }],
  ],
  [
    'the end of a capture',
    { type: 'rdp-session', payload: { type: 'oscreen_capture_stop', session_id: 's' } },
    [{ act: 'stopOScreenCapture', args: ['s'] }],
  ],
  [
    'changed entries of an unnamed tool',
    { type: 'widget_entries_changed', ts: 5 },
    [{ send: 'widget-entries-changed', payload: { widgetId: 'password-vault', source: 'socket', ts: 5 } }],
  ],
  ['a link', { type: 'inspect_link', link: 'x' }, [{ act: 'showLinkInspectorFor', args: ['x'] }]],
  ['a tool', { type: 'open_tool', tool: 'x' }, [{ act: 'showToolFor', args: ['x'] }]],
  ['a refresh', { type: 'page_refresh' }, [{ act: 'reloadMainWindow', args: [] }]],
  ['new variables', { type: 'refresh_app_variables' }, [{ send: 'refresh-app-variables', payload: { ts } }]],
  [
    'a policy that leaves the rule for terminals standing',
    { type: 'rdp_policy_changed', blocked: 1, state: 'off', terminal_blocked: 'yes' },
    [{ send: 'rdp-policy-changed', payload: { blocked: true, state: 'off', terminal_state: '', ...socket } }],
  ],
  [
    "the assistant's policy",
    { type: 'zivra_policy', enabled: true },
    [{ act: 'receiveZivraPolicy', args: [{ type: 'zivra_policy', enabled: true }] }],
  ],
  ["the assistant's lost link", { type: 'zivra_link_lost' }, [{ act: 'zivraLinkLost', args: [] }]],
  ['an enrolment code', { type: 'totp_qr', b64: 'iVBO' }, [{ send: 'totp-qr', payload: { b64: 'iVBO', ts } }]],
  [
    'traffic',
    { vpn_traffic: { total_upload: 'many', total_download: '12' } },
    [{ send: 'vpn-traffic', payload: { totalUpload: 0, totalDownload: 12, ...socket } }],
  ],
  [
    'the last live log lines',
    { type: 'live_logs', lines: Array.from({ length: 500 }, (_, at) => at), line_count: 500, log_available: 1 },
    [
      {
        send: 'vpn-live-logs',
        payload: {
          contextKey: '',
          profile: '',
          lineCount: 500,
          lines: Array.from({ length: 200 }, (_, at) => at + 300),
          logAvailable: true,
          ...socket,
        },
      },
    ],
  ],
  ['no live logs', { type: 'live_logs', lines: 'none' }, []],
  [
    'a question about a file',
    { qkd_receive: 'Accept a.pdf?' },
    [{ send: 'vpn-status', payload: { qkd_receive: 'Accept a.pdf?', ...socket } }],
  ],
  [
    'a transfer line',
    { send_qkd_answer: 'Done', qkd_prompt: 'Accept?' },
    [{ act: 'tellTransferStatus', args: [{ message: 'Done', role: '', closed_prompt: 'Accept?', ...socket }] }],
  ],
  ['a roster as a transfer line', { send_qkd_answer: 'USER_LIST:[]', users_update: [] }, []],
  [
    'the roster',
    { users_update: '[]' },
    [
      { act: 'rememberRosterNames', args: ['[]'] },
      { send: 'users_update', payload: { users: '[]', ...socket } },
    ],
  ],
  [
    'a certificate',
    { certificate: 'Renewed' },
    [
      { act: 'showNativeNotification', args: ['notifications.desktop.newCertificate', 'Renewed'] },
      { send: 'refresh-app-variables', payload: { ts } },
    ],
  ],
  ['nothing known', { type: 'PAGE_REFRESH' }, []],
])('%s', (_name, message, steps) => {
  expect(routeStatusMessage(message, ts)).toEqual(steps);
});
