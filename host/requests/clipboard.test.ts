import { expect, test, vi } from 'vitest';
import { createFakeServices } from '../testing/fakeServices.ts';
import { createClipboardRequests } from './clipboard.ts';

test('a copied secret is cleared from the clipboard 30 s after the last copy', async () => {
  vi.useFakeTimers();
  const { platform } = createFakeServices();
  const { handlers } = createClipboardRequests({ platform });
  const copy = (secret: string) => handlers.requests['copy-secret'](undefined as never, secret);
  copy('one');
  await vi.advanceTimersByTimeAsync(20_000);
  copy('two');
  await vi.advanceTimersByTimeAsync(29_999);
  expect(platform.copied).toBe('two');
  await vi.advanceTimersByTimeAsync(1);
  expect(platform.copied).toBe('');
});
