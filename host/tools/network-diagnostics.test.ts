import { mkdirSync, writeFileSync } from 'node:fs';
import { type NetworkInterfaceInfo, networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { DesktopWindow } from '../../platform/types.ts';
import { createFakeServices, type FakeServices } from '../testing/fakeServices.ts';
import { createNetworkTests } from './network-diagnostics.ts';

vi.mock('node:os', { spy: true });

function open(services: FakeServices, connection = { isConnected: false }) {
  const { requests } = createNetworkTests(services, connection).handlers;
  const page = services.platform.createWindow({ url: '', bounds: { width: 1, height: 1 } }) as DesktopWindow;
  return (options?: unknown) => requests['tools-network-test'](page, options);
}

test("the server is that of the active account, even if the backend's store has invalid lines", async () => {
  const services = createFakeServices();
  const ask = open(services);
  expect(await ask({ test: 'serverInfo' })).toEqual({ status: 'info', host: '', site: '' });
  const accounts = [
    { active: true, revoked: true, ws_url: 'wss://old.example' },
    { active: true, ws_url: 'wss://corvane.example:8443/ws' },
  ];
  mkdirSync(services.paths.cnf, { recursive: true });
  const lines = ['{"active": true, "ws_', 'null', ...accounts.map((account) => JSON.stringify(account))];
  writeFileSync(join(services.paths.cnf, 'available_accounts.conf'), lines.join('\r\n'));
  expect(await ask({ test: 'serverInfo' })).toMatchObject({ host: 'corvane.example' });
});

test('the connection is tested as it is now, with or without the VPN', async () => {
  const address = { family: 'IPv4', address: '10.0.0.2', internal: false } as NetworkInterfaceInfo;
  vi.mocked(networkInterfaces).mockReturnValue({ wlan0: [address] });
  const connection = { isConnected: false };
  const ask = open(createFakeServices(), connection);
  expect(await ask({ test: 'connection' })).toMatchObject({ status: 'passed', vpn: false });
  connection.isConnected = true;
  expect(await ask({ test: 'connection' })).toMatchObject({ status: 'passed', vpn: true });
});

test('a test that cannot run has a neutral result', async () => {
  const services = createFakeServices();
  const ask = open(services);
  const nothing = { status: 'info' };
  for (const options of [undefined, {}, { test: 'toString' }, { test: ['proxy'] }, { test: 'proxy' }])
    expect(await ask(options)).toEqual(nothing);

  services.settings.referenceSite = 'site.example';
  expect(await open(services)({ test: 'proxy' })).toEqual({ status: 'passed' });
  services.platform.findProxy = () => Promise.reject(new Error('No answer'));
  expect(await open(services)({ test: 'proxy' })).toEqual({ status: 'info', unknown: true });
});
