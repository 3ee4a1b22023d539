import { beforeEach, expect, test } from 'vitest';
import { createFakeBridge, type FakeBridge, failed } from '../testing/fakeBridge.ts';
import { openExternalLink } from './externalLinks.ts';
import { buildEndpointRequest, fetchEndpoint, fetchEndpointResult, secretHeaders } from './requests.ts';

let fake: FakeBridge;
beforeEach(() => {
  fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
});

test('a request names only what the caller gave', () => {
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
])('a failed answer with %s', async (_name, answer, thrown, result) => {
  fake.backend('/x', answer);
  await expect(fetchEndpoint('/x')).rejects.toEqual(new Error(thrown));
  expect(await fetchEndpointResult('/x')).toEqual(result);
});

test('a call that the host rejects keeps its words', async () => {
  fake.backend('/x', () => Promise.reject(new Error('Python IPC timeout (120000ms)')));
  await expect(fetchEndpoint('/x', { headers: await secretHeaders() })).rejects.toThrow('Python IPC timeout');
  expect(fake.calls[0]?.headers).toEqual({ 'X-Secret-Key': 'test-secret' });
  globalThis.desktopBridge = undefined;
  expect(await fetchEndpointResult('/x')).toEqual({ ok: false, error: 'The endpoint bridge is unavailable.' });
});

test('an external link opens only when the installation names it', async () => {
  const opened: string[] = [];
  fake.host('open-url-external', (url) => opened.push(url) > 0);
  await expect(openExternalLink('PRIVACY_POLICY')).rejects.toThrow('External link is not configured.');
  globalThis.desktopBridge = { ...fake.bridge, externalLinks: { PRIVACY_POLICY: 'https://example.com/privacy' } };
  await openExternalLink('PRIVACY_POLICY');
  expect(opened).toEqual(['https://example.com/privacy']);
});
