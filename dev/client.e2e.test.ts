import { afterEach, expect, test } from 'vitest';
import type { SceneName } from './backend/scenes.ts';
import { type RunningClient, startClient } from './client.ts';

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
