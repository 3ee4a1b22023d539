import { PassThrough } from 'node:stream';
import { expect, test, vi } from 'vitest';
import { connectDevTools } from './devtools.ts';

test('an endless message from a web page is left out, and does not slow down the client', async () => {
  const pipe = new PassThrough();
  const heard = vi.fn();
  connectDevTools(new PassThrough(), pipe).browser.on('Target.targetCrashed', heard);
  const piece = 'x'.repeat(64 * 1024);
  for (let count = 0; count < 1100; count += 1) pipe.write(piece);
  pipe.write('\0{"method":"Target.targetCra');
  pipe.write('shed","params":{"targetId":"a"}}\0');
  await vi.waitFor(() => expect(heard.mock.calls).toEqual([[{ targetId: 'a' }]]));
});
