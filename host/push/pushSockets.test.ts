import { existsSync, statSync, writeFileSync } from 'node:fs';
import { connect, type Socket } from 'node:net';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { eventually } from '../../platform/testing/eventually.ts';
import { createNativeNotifications } from '../nativeNotification.ts';
import { createFakeServices, type FakeServices } from '../testing/fakeServices.ts';
import { createMainWindowController } from '../windows/mainWindow.ts';
import { loadWindowStateConfig } from '../windows/windowState.ts';
import { createPushRouter } from './pushRouter.ts';
import { createPushSockets, type PushSockets } from './pushSockets.ts';
import type { PushActions } from './statusRoutes.ts';

let services: FakeServices;
let sockets: PushSockets;

beforeEach(() => {
  services = createFakeServices();
  sockets = openSockets();
});

function openSockets(): PushSockets {
  const opened = createPushSockets(services);
  onTestFinished(opened.closeSocketServers);
  return opened;
}

/** Starts listening, and returns the list that received messages are added to. */
async function listen(name: string, on = sockets): Promise<string[]> {
  const messages: string[] = [];
  await on.createSocketServer(name, (message) => messages.push(message));
  await eventually(() =>
    expect(services.logged).toContain(`Socket server listening on ${services.paths.socketPath(name)}`),
  );
  return messages;
}
async function open(name: string): Promise<Socket> {
  const client = connect(services.paths.socketPath(name) ?? '');
  client.on('error', () => {});
  onTestFinished(() => void client.destroy());
  await new Promise((resolve) => client.once('connect', resolve));
  return client;
}

test('messages arrive complete and in order, however the data is split', async () => {
  const messages = await listen('test');
  const client = await open('test');
  client.setNoDelay(true);
  const bytes = Buffer.from('{"a":"é"}\r\n  \n{"b":1}\n{"c":2}\nnever ended');
  for (const part of [bytes.subarray(0, 7), bytes.subarray(7, 8), bytes.subarray(8)]) {
    await new Promise((resolve) => client.write(part, resolve));
  }
  client.end();
  await eventually(() => expect(messages).toEqual(['{"a":"é"}', '{"b":1}', '{"c":2}']));
});

test('a connection with an endless line is closed, and others still work', async () => {
  const messages = await listen('test');
  const endless = await open('test');
  endless.write(Buffer.alloc(17 * 1024 * 1024, 'x'));
  await new Promise((resolve) => endless.once('close', resolve));
  expect(services.logged.at(-1)).toContain('Closed a push connection');
  (await open('test')).write('next\n');
  await eventually(() => expect(messages).toEqual(['next']));
});

test('a message that causes an error is dropped, and the next one still arrives', async () => {
  const handled = vi.fn().mockImplementationOnce(() => {
    throw new RangeError('Nested too deep');
  });
  await sockets.createSocketServer('test', handled);
  const client = await eventually(() => open('test'));
  client.write('first\nsecond\n');
  await eventually(() => expect(handled).toHaveBeenCalledTimes(2));
  expect(services.logged.at(-1)).toContain('Nested too deep');
});

test('a socket file is replaced after a crash, but not while another instance uses it', async () => {
  const path = services.paths.socketPath('test') ?? '';
  writeFileSync(path, 'left behind');
  const messages = await listen('test');
  expect(statSync(path).mode & 0o777).toBe(0o600);

  const second = openSockets();
  await second.createSocketServer('test', () => {});
  expect(services.logged.at(-1)).toBe(`Socket ${path} is already in use by another instance.`);
  second.closeSocketServers();
  (await open('test')).write('still here\n');
  await eventually(() => expect(messages).toEqual(['still here']));

  sockets.closeSocketServers();
  expect(existsSync(path)).toBe(false);
});

test('pushes reach the tray, the pages and the host, and the values of sign-in results are not logged', async () => {
  const mainWindow = createMainWindowController(services, loadWindowStateConfig(services));
  const updateVpnShellState = vi.fn();
  const showToolFor = vi.fn();
  const router = createPushRouter(services, sockets, {
    updateVpnShellState,
    showNativeNotification: createNativeNotifications(services, mainWindow),
    showToolFor,
  } as Partial<PushActions> as PushActions);
  await router.startDataSocketServer();
  await router.startVpnStatusSocketServer();

  const status = await eventually(() => open('vxrnetworksvpnstatus'));
  status.write(
    "{'checkvpnstatus': 'connecting', 'abort': False}\nno message\n[1]\n\"text\"\n{'certificate': \"Ana's\"}\n",
  );
  status.write('{"type":"open_tool","tool":"pc-scan"}\n{"type":"refresh_app_variables"}\n');
  await eventually(() =>
    expect(services.broadcasts.map(({ channel }) => channel)).toEqual([
      'vpn-status',
      'refresh-app-variables',
      'refresh-app-variables',
    ]),
  );
  expect(updateVpnShellState).toHaveBeenCalledExactlyOnceWith('connecting', false);
  expect(showToolFor).toHaveBeenCalledExactlyOnceWith('pc-scan');
  expect(services.platform.shownNotices).toMatchObject([{ title: 'New certificate', body: "Ana's" }]);
  expect(mainWindow.window).toBeNull();
  services.platform.shownNotices[0]?.onClick?.();
  expect(mainWindow.window).not.toBeNull();

  const data = await open('vxrnetworks');
  data.write('[1]\n{"update_download":true,"percent":3}\n{"email":"ana@example.com","cid_list":["77"]}\n');
  await eventually(() => expect(services.broadcasts).toHaveLength(5));
  expect(services.broadcasts.slice(3)).toMatchObject([
    { channel: 'update-download-event', payload: { source: 'vxrnetworks', percent: 3 } },
    { channel: 'ad-auth-result', payload: { email: 'ana@example.com', cid_list: ['77'] } },
  ]);
  expect(services.logged.at(-1)).toBe('Data socket payload: ["email","cid_list"]');
});
