import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { SceneName } from './backend/scenes.ts';
import { type RunningClient, startClient } from './client.ts';
import type { WindowDriver } from './windowDriver.ts';

let client: RunningClient;
const start = async (scene: SceneName) => {
  client = await startClient({ scene });
  return client;
};
afterEach(() => client.close());

test('connects with a code, and says so when the company ends the tunnel', async () => {
  const { main, open, backend } = await start('mfa');
  await open('network');
  await main.click('.power-button');
  await main.waitFor('Enter MFA Code');
  await main.type('000000');
  await main.click('Next');
  await main.waitFor('Wrong MFA code.');
  await main.type('123456');
  await main.click('Next');
  await main.waitFor('Frankfurt');

  await backend.tunnel.run('drops');
  await main.waitFor('The company ended this connection.');
  await main.waitFor('Disconnected');
});

test('goes on after the backend crashed', async () => {
  const { main, open, backend } = await start('accounts');
  await open('notifications');
  await main.waitFor('Clear all');
  await backend.crash('Out of memory');
  await main.click('Clear all');
  await main.waitUntilGone('Clear all');
  expect(await backend.journal()).toContainEqual(expect.objectContaining({ path: '/delete_all_notifications' }));
});

test('judges a link that the browser sends, with the word of the model on this computer', async () => {
  const { main, backend } = await start('account');
  await main.waitFor('.app-navbar');
  await backend.push('vxrnetworksvpnstatus', { type: 'inspect_link', link: 'https://paypal.evil.example/pay' });
  await main.waitFor("Don't open this link");
  await main.waitFor('Imitates PayPal');
  await main.waitFor('reads the address only');
});

test('keeps a password and a half-written note when the backend dies and the windows close', async () => {
  const { main, open, backend, windows } = await start('account');
  await open('widgets');
  await main.click('.tools-tile--password-vault .tools-tile__open');
  await main.click('Add password');
  await backend.rule({ on: '/widgets/entries', times: 1, reply: 'late-crash' });
  await main.type('bank.example\t\tsecret\n');
  await main.waitFor('1 password');

  await main.window.run(`desktopBridge.openWidget('secure-notes')`);
  await vi.waitFor(() => expect(windows()).toHaveLength(2), 10_000);
  const notes = () => windows()[1] as WindowDriver;
  await notes().click('Add note');
  await notes().type('half a thought');
  await notes().waitFor('14 characters');
  await main.click('Home');
  main.window.hide();
  await vi.waitFor(() => expect(windows()).toHaveLength(1), 10_000);
  main.window.show();
  await vi.waitFor(() => expect(windows()).toHaveLength(2), 10_000);
  await notes().waitFor('14 characters');
  await notes().click('Save');
  await notes().waitFor('1 note');

  await main.click('Tools');
  await main.waitFor('1 note');
  expect(await main.window.run(`Object.keys(localStorage).filter((key) => key.startsWith('vxr.'))`)).toEqual([]);
});

test('locks a file that the desktop hands over, and opens it again', async () => {
  const { main } = await start('account');
  const folder = mkdtempSync(join(tmpdir(), 'locked-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, 'letter.txt'), 'Dear Ana');
  await main.waitFor('.app-navbar');

  main.window.send('open-encrypted-file', { path: join(folder, 'letter.txt') });
  await main.waitFor('Choose a password for it.');
  await main.type('winter');
  await main.press('Tab');
  await main.press('Tab');
  await main.type('winter');
  await main.press('Return');
  await main.waitFor('Send it however you like');

  main.window.send('open-encrypted-file', { path: join(folder, 'letter.txt.age') });
  await main.waitFor('Enter its passphrase to open it.');
  await main.type('winter');
  await main.press('Return');
  await main.waitFor("Here's the original file.");
  expect(readFileSync(join(folder, 'letter (2).txt'), 'utf8')).toBe('Dear Ana');
});

test('runs no script in its pages but their own', async () => {
  const { main, open } = await start('accounts');
  await open('network');
  const foreign = `Object.assign(document.createElement('script'), { textContent: 'foreign = true' })`;
  expect(await main.window.run(`document.head.append(${foreign}), typeof foreign`)).toBe('undefined');
});

test('brings a question to the company, and the answer into every window', async () => {
  const { main, open, windows } = await start('account');
  await open('widgets');
  await main.click('ZIVRA 2.1');
  await main.click('I understand');
  await main.waitFor('Ask about this computer');
  await main.type('How much disk space is left?');
  await main.press('Return');
  await main.waitFor('212 GB');

  await main.window.run(`desktopBridge.openWidget('zivra')`);
  await expect.poll(() => windows().length).toBe(2);
  await windows()[1]?.waitFor('212 GB');
  expect(await main.window.run('JSON.stringify(localStorage)')).not.toMatch(/disk space|212 GB/);
});

test("asks about a colleague's file on any page, and takes it in", async () => {
  const { main, open, backend } = await start('account');
  await open('network');
  await main.click('.power-button');
  await main.waitFor('Connection successful.');
  await backend.files.offer('Grace Okafor', 'Plan.pdf', 1000);
  await main.waitFor('wants to send you "Plan.pdf" with size 1000 B');
  await main.click('Yes');
  await main.waitFor('/Plan.pdf');
});
