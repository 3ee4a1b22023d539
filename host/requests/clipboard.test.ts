import { beforeEach, expect, test, vi } from 'vitest';
import { createFakeServices } from '../testing/fakeServices.ts';
import { createClipboardRequests } from './clipboard.ts';

beforeEach(() => void vi.useFakeTimers());

test('a copied secret is cleared from the clipboard after 30 s, unless something else was copied', async () => {
  const { platform } = createFakeServices();
  const { clearCopiedSecret, handlers } = createClipboardRequests({ platform });
  const copy = (secret: string) => {
    platform.copied = secret;
    handlers.messages['clear-copied-secret'](undefined as never, secret);
  };
  copy('one');
  await vi.advanceTimersByTimeAsync(20_000);
  copy('two');
  await vi.advanceTimersByTimeAsync(29_999);
  expect(platform.copied).toBe('two');
  await vi.advanceTimersByTimeAsync(1);
  expect(platform.copied).toBe('');

  copy('three');
  platform.copied = 'the user’s own';
  await vi.advanceTimersByTimeAsync(30_000);
  expect(platform.copied).toBe('the user’s own');

  copy('four');
  await clearCopiedSecret();
  expect(platform.copied).toBe('');
});
