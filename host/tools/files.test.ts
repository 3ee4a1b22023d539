import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createFakeServices } from '../testing/fakeServices.ts';
import { createToolFiles } from './files.ts';

test('file dialogs start in an existing folder, and the number of files is limited', async () => {
  const services = createFakeServices();
  const { requests } = createToolFiles(services).handlers;
  const { platform, dir } = services;
  const page = platform.createWindow({ url: 'page', bounds: { width: 1, height: 1 } });
  const many = Array.from({ length: 40 }, (_, index) => `/photos/${index}.png`);

  platform.dialogAnswers.push(many, many);
  expect(await requests['tools-pick-files'](page, { defaultPath: dir, multiple: true })).toHaveLength(30);
  expect(await requests['tools-pick-files'](page, { title: 'x'.repeat(300) })).toEqual(['/photos/0.png']);
  expect(await requests['tools-pick-folder'](page, { defaultPath: join(dir, 'gone') })).toBe('');
  expect(platform.askedDialogs).toMatchObject([
    { window: page, defaultPath: dir },
    { title: 'x'.repeat(200), defaultPath: '/home/ana/documents' },
    { defaultPath: '/home/ana/documents' },
  ]);
  expect(await requests['tools-open-file'](page, dir)).toBe('missing');
  expect(await requests['tools-show-in-folder'](page, join(dir, 'gone'))).toBe(false);
  expect(platform.opened).toEqual([]);
});

test('a file opens in its program, unless the desktop would run it as one', async () => {
  const { platform, dir } = createFakeServices();
  const { requests } = createToolFiles({ platform }).handlers;
  const openPath = vi.spyOn(platform.shell, 'openPath');
  const paths = ['invoice.pdf', 'invoice\u202efdp.desktop'].map((name) => join(dir, name));
  for (const path of paths) {
    writeFileSync(path, '');
    expect(await requests['tools-open-file'](undefined as never, path)).toBe('');
  }
  expect(openPath.mock.calls).toEqual([[paths[0]]]);
  expect(platform.opened).toEqual(paths);
});
