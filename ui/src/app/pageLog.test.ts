import { expect, test, vi } from 'vitest';
import { createPageLog } from './pageLog.ts';

test('the details are logged as a text, which the browser does not shorten', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  createPageLog('vpn')('Connect failed', { reason: 'The certificate has expired.' }, 'warn');
  expect(warn).toHaveBeenCalledWith('[vpn]', 'Connect failed', '{"reason":"The certificate has expired."}');
});
