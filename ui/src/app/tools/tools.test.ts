import i18next from 'i18next';
import { beforeAll, expect, test } from 'vitest';
import type { ToolId } from '../../../../contract/index.ts';
import { speakEnglish } from '../../testing/english.ts';
import { toolGateFor } from './toolGate.ts';
import { type ToolAccess, toolLockReason } from './toolLocks.ts';
import { findTool, quickTools, type ToolRegistryEntry } from './toolRegistry.ts';
import { protectionBanner, type ToolSituation, type ToolStatuses, toolStatusLine } from './toolStatus.ts';

beforeAll(speakEnglish);

const { t } = i18next;
const tool = (id: ToolId) => findTool(id) as ToolRegistryEntry;
const everything: ToolAccess = { hasAccount: true, connection: 'connected', zivraEnabled: true };

test.each<[ToolId, Partial<ToolAccess>, string | null]>([
  ['rdp', {}, null],
  ['rdp', { connection: 'connecting' }, 'connection'],
  ['rdp', { connection: 'connecting', hasAccount: false }, 'account'],
  ['zivra', { connection: 'disconnected' }, null],
  ['zivra', { zivraEnabled: false, zivraStatus: 'unanswered' }, 'unanswered'],
  ['zivra', { zivraEnabled: false, zivraStatus: 'granted' }, 'policy'],
  ['zivra', { zivraEnabled: false }, 'policy'],
  ['password-vault', { hasAccount: false, connection: 'disconnected', zivraEnabled: false }, null],
])('%s with %j is locked by %s', (id, access, reason) => {
  expect(toolLockReason(tool(id), { ...everything, ...access })).toBe(reason);
});

test('the home page has its own order of tools', () => {
  expect(quickTools().map(({ id }) => id)).toEqual([
    'password-vault',
    'secure-notes',
    'protection-rules',
    'pc-scan',
    'rdp',
  ]);
});

const failed = { error: true } as const;
test.each<[ToolId, Partial<ToolSituation>, string, string]>([
  ['password-vault', { statuses: { 'password-vault': { count: 1 } } }, '1 password saved', ''],
  ['secure-notes', { statuses: { 'secure-notes': { count: 0 } } }, 'No notes yet', ''],
  ['protection-rules', {}, '', ''],
  ['protection-rules', { statuses: { 'protection-rules': failed } }, 'Status unavailable', ''],
  [
    'protection-rules',
    { statuses: { 'protection-rules': { enrolled: true, on: false } } },
    'Real-time protection off',
    'warn',
  ],
  ['pc-scan', { statuses: { 'pc-scan': failed } }, '', ''],
  ['pc-scan', { statuses: { 'pc-scan': { state: 'idle', finishedAt: 'soon' } } }, 'Never checked', ''],
  ['file-transfer', {}, 'Ready to send', 'accent'],
  ['rdp', { hasAccount: false }, 'Needs a Corvane account', ''],
  ['zivra', { zivraBlocked: { code: 'zivra_paused', resetsAt: '' } }, 'Paused by your organisation', 'warn'],
  ['zivra', { zivraBlocked: { code: 'constructor', resetsAt: '' } }, 'Not taking questions right now', 'warn'],
  ['zivra', { zivraEnabled: false, zivraStatus: 'not_set_up' }, 'Not set up in Corvane yet', ''],
])('the status line of %s with %j', (id, situation, text, tone) => {
  const line = toolStatusLine(t, tool(id), { ...everything, statuses: {}, zivraBlocked: null, ...situation });
  expect(line).toEqual({ text, tone });
});

test.each<[ToolStatuses, string, string]>([
  [{}, 'Loading...', 'Open Protection Rules to check it'],
  [{ 'protection-rules': failed }, 'Status unavailable', 'Open Protection Rules to check it'],
  [
    { 'protection-rules': { enrolled: false, on: true }, 'protection-stats': { total: 0, since: '' } },
    'Protection needs attention',
    'No threats stopped so far',
  ],
  [
    { 'protection-rules': { enrolled: true, on: false } },
    'Protection needs attention',
    'Open Protection Rules to check it',
  ],
  [{ 'protection-rules': { enrolled: true, on: true } }, 'Protected', 'Open Protection Rules to check it'],
])('the banner for %j', (statuses, title, detail) => {
  expect(protectionBanner(t, statuses)).toMatchObject({ title, detail });
});

test('a gate offers an action that its window supports', () => {
  const connect = () => {};
  const gate = (access: Partial<ToolAccess>, actions: Parameters<typeof toolGateFor>[3]) =>
    toolGateFor(t, tool('rdp'), { ...everything, ...access }, actions);
  expect(gate({}, {})).toBeNull();
  expect(gate({ connection: 'connecting' }, { onConnect: connect })?.action).toEqual({
    label: 'Connecting…',
    onClick: connect,
    disabled: true,
  });
  expect(gate({ connection: 'disconnected' }, { onOpenNetwork: connect })?.action?.label).toBe('Open Network');
  expect(gate({ hasAccount: false }, {})).toMatchObject({
    title: 'Remote Desktop needs a Corvane account',
    action: null,
  });
});
