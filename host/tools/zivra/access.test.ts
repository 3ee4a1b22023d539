import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BackendRecord } from '../../../contract/index.ts';
import { createFakeServices, type FakeServices } from '../../testing/fakeServices.ts';
import { createZivraAccess, type ZivraAccess } from './access.ts';

const ON = {
  type: 'zivra_policy',
  enabled: true,
  token: 'bearer-token',
  server: 'https://corvane.acme.example',
  connections: [{ id: 'c1', label: 'Provider', models: [{ id: 'm1', label: 'Model' }], api_key: 'k' }],
  default_connection_id: 'c1',
  default_model_id: 'm1',
  zivra_version: '2.1',
};
const OFF = { type: 'zivra_policy', enabled: false };
const STORED = { ...ON, source: 'store' };
const ANA = { email: ' Ana@acme.example', company: 'Acme ' };

let services: FakeServices;
let access: ZivraAccess;
const closeWidgetWindow = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  services = createFakeServices();
  closeWidgetWindow.mockClear();
  access = createZivraAccess(services, { closeWidgetWindow });
});
afterEach(() => void vi.useRealTimers());

const shown = () => access.handlers.requests['get-zivra-access']();
const receive = (...messages: BackendRecord[]) => {
  for (const message of messages) access.receiveZivraPolicy(message);
};

test('an "off" has to be confirmed by a second one before the assistant is disabled', () => {
  receive(ON);
  const told = services.broadcasts.length;
  receive(OFF);
  expect(shown().status).toBe('granted');
  expect(services.broadcasts).toHaveLength(told);
  expect(services.requests).toEqual([{ action: 'zivra_policy_refresh' }]);

  receive(ON, OFF);
  vi.advanceTimersByTime(14_000);
  receive(ON);
  vi.advanceTimersByTime(1_000_000);
  receive(OFF);
  expect(shown().status).toBe('granted');
  expect(closeWidgetWindow).not.toHaveBeenCalled();

  receive({ ...OFF, reason: 'no_connection' });
  expect(shown()).toMatchObject({ status: 'not_set_up', enabled: false, connections: [] });
  expect(closeWidgetWindow).toHaveBeenCalledExactlyOnceWith('zivra', { forget: true });
});

test('the stored policy only applies until the server answers', () => {
  receive(STORED);
  expect(shown().enabled).toBe(true);
  receive(OFF);
  expect(shown().status).toBe('denied');
  expect(closeWidgetWindow).toHaveBeenCalledOnce();
  receive(STORED);
  expect(shown().enabled).toBe(false);
});

test.each([
  ['without a token', { ...ON, token: '' }, 'not_set_up'],
  ['without a server', { ...ON, server: undefined }, 'not_set_up'],
  ['without any model', { ...ON, connections: [{ id: 'c1', models: [] }, null] }, 'not_set_up'],
  ['that is almost on', { ...ON, enabled: 'true' }, 'denied'],
])('a policy %s leaves the assistant off and her window open', (_name, policy, status) => {
  receive(policy);
  expect(shown()).toMatchObject({ status, enabled: false });
  expect(closeWidgetWindow).not.toHaveBeenCalled();
});

test('without an answer, access is suspended', () => {
  access.onReportActiveAccount(ANA);
  receive(STORED);
  vi.advanceTimersByTime(14_999);
  expect(shown().status).toBe('granted');
  vi.advanceTimersByTime(1);
  expect(shown().status).toBe('unanswered');
  receive(STORED);
  expect(shown().status).toBe('unanswered');
  receive(ON);

  // Asking again does not push the earlier deadline away, and neither does a lost link.
  access.zivraLinkLost();
  vi.advanceTimersByTime(10_000);
  access.requestZivraPolicyRefresh();
  access.zivraLinkLost();
  vi.advanceTimersByTime(14_999);
  expect(shown().status).toBe('granted');
  vi.advanceTimersByTime(1);
  expect(shown().status).toBe('unanswered');
});

test('access is only checked again if the account changes', () => {
  expect(shown()).toMatchObject({ accountKnown: false, accountKey: '' });
  access.onReportActiveAccount({ email: '', company: '' });
  expect(services.broadcasts.at(-1)?.payload).toMatchObject({ accountKnown: true, accountKey: '' });

  access.onReportActiveAccount(ANA);
  receive(ON);
  access.onReportActiveAccount({ email: 'ana@acme.example', company: 'acme' });
  expect(shown()).toMatchObject({ status: 'granted', accountKey: 'ana@acme.example|acme' });

  access.onReportActiveAccount({ email: 'ana@acme.example', company: 'other' });
  expect(shown()).toMatchObject({ status: 'checking', connections: [] });
  expect(services.requests).toHaveLength(2);
  receive(OFF);
  expect(shown().status).toBe('denied');
});

test('a block is reported until it ends, but the token and the server never are', () => {
  const resets = new Date(Date.now() + 60_000).toISOString();
  receive({ ...ON, blocked: { code: 'token_budget_exceeded', resets_at: resets } });
  expect(shown().blocked).toEqual({ code: 'token_budget_exceeded', resetsAt: resets });
  vi.advanceTimersByTime(60_000);
  expect(shown().blocked).toBeNull();
  receive({ ...ON, blocked: { code: 'zivra_paused' } });
  expect(shown().blocked).toEqual({ code: 'zivra_paused', resetsAt: '' });

  const told = JSON.stringify([services.broadcasts, services.logged, shown()]);
  expect(told).toContain('Provider');
  expect(told).not.toMatch(/bearer-token|corvane|api_key/);
});
