import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { connectDevTools } from '../devtools.ts';
import { printPage } from './print.ts';

test('printing ends if the page crashes', async () => {
  const browser = new PassThrough();
  const printed = printPage(connectDevTools(new PassThrough(), browser).session('page'), 'never.pdf');
  browser.write('{"method":"Inspector.targetCrashed","params":{},"sessionId":"page"}\0');
  await expect(printed).rejects.toThrow('The page has crashed.');
});
