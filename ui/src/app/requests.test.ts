import { beforeAll, beforeEach, expect, test } from 'vitest';
import { speakEnglish } from '../testing/english.ts';
import { createFakeBridge, type FakeBridge, failed } from '../testing/fakeBridge.ts';
import { openExternalLink } from './externalLinks.ts';
import {
  buildEndpointRequest,
  fetchEndpoint,
  fetchEndpointRecord,
  fetchEndpointResult,
  requestChange,
} from './requests.ts';

let fake: FakeBridge;
beforeAll(speakEnglish);
beforeEach(() => {
  fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
});

test('a request only contains the given options', () => {
  expect(buildEndpointRequest('/a', { query: {} })).toEqual({ path: '/a', method: 'GET', headers: {} });
  expect(buildEndpointRequest('/a', { method: 'post', json: null })).toEqual({
    path: '/a',
    method: 'POST',
    headers: {},
    json: null,
  });
});

test.each([
  ['a text', failed(500, 'No such profile'), 'No such profile', { ok: false, error: 'No such profile' }],
  ['an empty text', failed(500, ''), '', { ok: false, error: 'no_reply' }],
  ['a message', failed(400, { error: '', message: 'Busy' }), 'Busy', { ok: false, error: '', message: 'Busy' }],
  ['nothing', failed(500, null), 'Request failed.', { ok: false, error: 'no_reply' }],
  ['its own ok', failed(500, { ok: true }), 'Request failed.', { ok: true }],
])('reads a failed answer with %s', async (_name, answer, thrown, result) => {
  fake.backend('/posture/report', answer);
  await expect(fetchEndpoint('GET /posture/report')).rejects.toEqual(new Error(thrown));
  expect(await fetchEndpointResult('GET /posture/report')).toEqual(result);
});

test.each([{ ok: false }, { error: 'Busy' }, { status: 'error', message: 'Busy' }])(
  'a change is not made if the backend answers %j with the status of a success',
  async (refusal) => {
    fake.backend('/auto_connect', refusal);
    const change = requestChange('POST /auto_connect', { json: { auto_connect: true } });
    await expect(change).rejects.toThrow('ok' in refusal ? 'Request failed.' : 'Busy');
  },
);

test("a call that the host rejects keeps the host's error", async () => {
  fake.backend('/posture/report', () => Promise.reject(new Error('Python IPC timeout (120000ms)')));
  await expect(fetchEndpoint('GET /posture/report')).rejects.toThrow('Python IPC timeout');
  globalThis.desktopBridge = undefined;
  expect(await fetchEndpointResult('GET /posture/report')).toEqual({
    ok: false,
    error: 'The endpoint bridge is unavailable.',
  });
});

test("requests contain the secret, except for the tools' data", async () => {
  fake.backend('/auto_connect', {});
  fake.backend('/widgets/entries', null);
  await fetchEndpoint('POST /auto_connect', { json: { auto_connect: true } });
  expect(await fetchEndpointRecord('GET /widgets/entries', { query: { widgetId: 'notes' } })).toEqual({});
  expect(fake.calls).toEqual([
    { path: '/auto_connect', method: 'POST', headers: { 'X-Secret-Key': 'test-secret' }, json: { auto_connect: true } },
    { path: '/widgets/entries', method: 'GET', headers: {}, query: { widgetId: 'notes' } },
  ]);
});

test('an external link only opens if the settings contain its address', async () => {
  const opened: string[] = [];
  fake.host('open-url-external', (url) => opened.push(url) > 0);
  await expect(openExternalLink('PRIVACY_POLICY')).rejects.toThrow('External link is not configured.');
  globalThis.desktopBridge = { ...fake.bridge, externalLinks: { PRIVACY_POLICY: 'https://example.com/privacy' } };
  await openExternalLink('PRIVACY_POLICY');
  expect(opened).toEqual(['https://example.com/privacy']);
});
