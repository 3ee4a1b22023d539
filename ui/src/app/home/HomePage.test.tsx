import { screen } from '@testing-library/react';
import { beforeAll, expect, test } from 'vitest';
import { openClient } from '../../testing/client.tsx';
import { press } from '../../testing/user.ts';
import { startLanguages } from '../i18n.ts';

beforeAll(startLanguages);

test('checks the security of the computer, and shows the result', async () => {
  openClient();
  await screen.findByText('Never');
  await press('Run first check');
  await screen.findByText('Check complete');

  await press('Home');
  await screen.findByText('97');
  await screen.findByText('Good · 10 of 11 passed');
  await press('Run again');
  const scores = await screen.findByRole('list', { name: 'Security score' });
  expect(scores.children).toHaveLength(2);
});

test('shows whether the VPN is connected, also when the connection is lost', async () => {
  openClient();
  const vpn = (state: string) => screen.findByRole('button', { name: new RegExp(`VPN.*${state}$`) });
  await vpn('Off');
  await press(/VPN/);
  await press('Toggle VPN connection');
  await press('Home');
  await vpn('Connecting');
  await vpn('Connected');

  simulation.tunnel.run('drops');
  await vpn('Connecting');
  await vpn('Connected');
  await press(/VPN/);
  await press('Toggle VPN connection');
  await press('Home');
  await vpn('Off');
});
