import { expect, test } from 'vitest';
import { createFakeServices } from '../testing/fakeServices.ts';
import { createToolEntryRequests } from './toolEntries.ts';

test.each([
  [{ ok: true, status: 200, body: { entries: [] } }, true],
  [{ ok: true, status: 200, body: { ok: false } }, false],
  [{ ok: false, status: 0 }, false],
  [{ ok: true, status: 500 }, false],
  [{ error: 'locked' }, false],
  [new Error('Python bridge closed'), false],
])('clearing a tool whose backend answers %j: %s', async (answer, cleared) => {
  const services = createFakeServices();
  services.answer = () => {
    if (answer instanceof Error) throw answer;
    return answer;
  };
  const clear = createToolEntryRequests(services).handlers.requests['clear-widget-data'];
  expect(await clear(undefined as never, ' password-vault ')).toBe(cleared);
  expect(services.requests).toEqual([
    { action: 'http_request', path: '/widgets/entries', method: 'DELETE', json: { widgetId: 'password-vault' } },
  ]);
  expect(services.broadcasts.map((push) => push.channel)).toEqual(cleared ? ['widget-data-clear'] : []);
});
