import { expect, test } from 'vitest';
import type { BackendRecord } from '../../contract/index.ts';
import { keepListsInOrder } from './listOrder.ts';

test('a list waits for the previous one, even if that fails; other requests do not wait', async () => {
  const sent: unknown[] = [];
  const ends: (() => void)[] = [];
  const backend = keepListsInOrder({
    sendPythonRequest({ method, id }: BackendRecord) {
      sent.push(id);
      return new Promise<BackendRecord>((resolve, reject) => ends.push(method === 'POST' ? reject : () => resolve({})));
    },
  });
  const send = (method: string, id: number) => backend.sendPythonRequest({ method, path: '/widgets/entries', id });
  const first = send('POST', 1);
  const second = send('DELETE', 2);
  void send('GET', 3);
  await new Promise((done) => setTimeout(done));
  expect(sent).toEqual([3, 1]);
  ends[1]?.();
  await expect(first).rejects.toBe(undefined);
  await new Promise((done) => setTimeout(done));
  expect(sent).toEqual([3, 1, 2]);
  ends[2]?.();
  expect(await second).toEqual({});
});
