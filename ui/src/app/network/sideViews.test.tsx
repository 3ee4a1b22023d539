import { fireEvent, screen, waitFor } from '@testing-library/react';
import { beforeAll, expect, test, vi } from 'vitest';
import { openClient } from '../../testing/client.tsx';
import { pass, press } from '../../testing/user.ts';
import { startLanguages } from '../i18n.ts';

beforeAll(startLanguages);

const openDetails = async () => {
  await press('Network');
  await press('Go to Connection Settings');
};
const openLog = async () => {
  await openDetails();
  await press('Go to Connection Logs');
};
const toggleVpn = () => press('Toggle VPN connection');

test('the log follows the connection of the selected profile, and shows nothing of another one', async () => {
  openClient({ scene: 'profiles' });
  await openLog();
  await screen.findByText('No connection logs available');
  await toggleVpn();
  await screen.findByText('Initialization Sequence Completed');
  await screen.findByText('Live stream');
  await toggleVpn();
  await screen.findByText('SIGTERM received, process exiting');
  await screen.findByText('Standby trace');

  const reply = { body: { lines: ['Missed by the push'], log_available: true } };
  simulation.rule({ on: '/connection_live_logs', reply });
  await screen.findByText('Missed by the push');
  simulation.rule({ on: '/connection_live_logs' });

  const other = { method: 'POST', path: '/change_company', json: { profile: 'field-office.ovpn' } };
  void simulation.answer({ action: 'http_request', ...other });
  await pass(0);
  simulation.push('vxrnetworksvpnstatus', { type: 'refresh_app_variables' });
  await screen.findByText('Field office');
  await screen.findByText('No connection logs available');
  await press('Back');
  await screen.findByText('No connection data available');
});

test('copied lines of the log are complete, and a part of one line is copied as it is', async () => {
  openClient();
  await openLog();
  await toggleVpn();
  const log = (await screen.findByText('Initialization Sequence Completed')).closest('ol') as Element;
  const copy = (...selected: string[]) => {
    const containsNode = ({ textContent }: Node) => selected.some((text) => textContent?.includes(text));
    const selection = { containsNode, toString: () => selected.join('\n') } as Selection;
    vi.spyOn(document, 'getSelection').mockReturnValueOnce(selection);
    const setData = vi.fn();
    const isLeft = fireEvent.copy(log, { clipboardData: { setData } });
    return isLeft ? 'as selected' : setData.mock.lastCall;
  };
  expect(copy('process started', 'TCP/UDP')).toEqual([
    'text/plain',
    expect.stringMatching(
      /^2026-05-06 \S+ OpenVPN process started\n2026-05-06 \S+ TCP\/UDP: Trying \D+203.0.113.20:1194$/,
    ),
  ]);
  expect(copy('203.0.113.20')).toBe('as selected');
});

test('the log scrolls to new lines, but not while the user reads earlier ones', async () => {
  openClient();
  await openLog();
  await toggleVpn();
  const log = (await screen.findByText('OpenVPN process started')).closest('ol') as Element;
  Object.defineProperties(log, { scrollHeight: { value: 900 }, clientHeight: { value: 300 } });
  const positionAfter = async (line: RegExp, scrollTop: number) => {
    fireEvent.scroll(log, { target: { scrollTop } });
    await screen.findByText(line);
    return log.scrollTop;
  };
  expect(await positionAfter(/Initial packet/, 200)).toBe(200);
  expect(await positionAfter(/Sequence Completed/, 590)).toBe(900);
});

test('the details are those of the current connection', async () => {
  openClient();
  await openDetails();
  await screen.findByText('No connection data available');
  await toggleVpn();
  await screen.findByText('10.20.0.14');
  const details = () =>
    Object.fromEntries(screen.getAllByRole('term').map((term) => [term.textContent, term.nextSibling?.textContent]));
  expect(details()).toEqual({
    'Connection Name': 'Acme Industries',
    'Local IP': '10.20.0.14',
    'Public IP': '203.0.113.20',
    'DNS Server': '10.20.0.1',
    Port: '1194',
    TCP: 'False',
    TLS: '1.3',
    'Quantum-Safe': 'True',
    Protocol: 'OpenVPN (UDP)',
    Encryption: 'AES-256-GCM',
    Integrity: 'SHA-384',
    KEM: 'X25519MLKEM768',
  });

  const answer = { 'Local IP': '10.20.0.99', 'Quantum Safe': 'False' };
  simulation.rule({ on: '/connection_data', reply: { body: answer } });
  await pass(60_000);
  expect(details()).toMatchObject({ 'Local IP': '10.20.0.99', 'Quantum-Safe': 'False', KEM: 'N/A' });

  simulation.rule({ on: '/connection_data', reply: { body: { error: 'The tunnel does not answer.' } } });
  await pass(60_000);
  expect(details()).toMatchObject({ 'Local IP': 'N/A', 'Quantum-Safe': 'N/A' });

  await toggleVpn();
  await screen.findByText('No connection data available');
  simulation.rule({ on: '/connection_data', reply: 'silence' });
  await toggleVpn();
  await waitFor(() => expect(details()).toMatchObject({ 'Local IP': 'N/A', 'Quantum-Safe': 'N/A' }));
});
