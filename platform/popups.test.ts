import { expect, test, vi } from 'vitest';
import type { Session } from './devtools.ts';
import { openPopups } from './popups.ts';
import { eventually } from './testing/eventually.ts';

test('the command to close a page is repeated until the page is gone', async () => {
  const send = vi.fn<() => Promise<unknown>>().mockResolvedValue({});
  let attach: (page: object) => void = () => {};
  const session = { send, tell: () => {}, on: () => {} } as unknown as Session;
  const browser = {
    ...session,
    on: (event: string, listener: typeof attach) => {
      if (event === 'Target.attachedToTarget') attach = listener;
    },
  } as Session;
  openPopups(
    { browser, session: () => session, forget: () => {} },
    { claim: () => new Promise(() => {}), bury: () => {} },
    1,
  );

  attach({ sessionId: '1', targetInfo: { targetId: 'stranger', type: 'page', url: '', openerId: 'unknown' } });
  const closing = ['Target.closeTarget', { targetId: 'stranger' }];
  await eventually(() => expect(send.mock.calls.slice(1)).toEqual([closing, closing]));
  send.mockRejectedValue(new Error('No such target'));
});
