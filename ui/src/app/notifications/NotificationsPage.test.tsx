import { fireEvent, screen, waitFor, within } from '@testing-library/react';
import { beforeAll, expect, test } from 'vitest';
import { openClient } from '../../testing/client.tsx';
import { pass, press } from '../../testing/user.ts';
import { startLanguages } from '../i18n.ts';

beforeAll(startLanguages);

const NEWS = 'The gateway Paris is down.';
const OLDER = 'Connection failed: the gateway did not answer.';
const isGone = (text: string) => waitFor(() => expect(screen.queryByText(text)).toBeNull());
const isMarked = () => document.querySelector('.app-topbar__dot') !== null;

test('a new notification is marked until it is read, and can be deleted', async () => {
  openClient();
  await press('Security');
  await screen.findByText('PC security');
  expect(isMarked()).toBe(false);
  simulation.notifications.add('warning', NEWS);
  await waitFor(() => expect(isMarked()).toBe(true));
  await press('Notifications');
  fireEvent.click(await screen.findByText(NEWS));
  const card = screen.getByRole('button', { name: new RegExp(NEWS), expanded: true });
  expect(isMarked()).toBe(false);

  const remove = within(card).getByRole('button', { name: 'Delete notification' });
  remove.focus();
  fireEvent.click(remove);
  // Before the backend answers.
  expect(screen.queryByRole('button', { name: new RegExp(NEWS) })).toBeNull();
  expect(document.activeElement?.textContent).toMatch(new RegExp(`^${OLDER}`));
  expect(document.querySelector('.ox-notification')?.textContent).toContain(OLDER);
  // Nothing older will take its space.
  expect(document.querySelectorAll('.ox-notification')).toHaveLength(4);
  await pass(1000);
  await isGone(NEWS);
  await press('Back');
  await screen.findByText('PC security');
  expect(isMarked()).toBe(false);
  await press('Notifications');
  await screen.findByText(OLDER);
  expect(screen.queryByText(NEWS)).toBeNull();
});

test('a late notice about a connection that the user has ended is not shown', async () => {
  openClient();
  await press('Network');
  await press('Toggle VPN connection');
  await pass(1000);
  await press('Toggle VPN connection');
  simulation.notifications.add('success', 'Connected successfully.');
  simulation.notifications.add('warning', NEWS);
  await press('Notifications');
  await screen.findByText(NEWS);
  expect(screen.queryByText('Connected successfully.')).toBeNull();
});

test('older notifications are shown on request', async () => {
  openClient({ scene: 'busy' });
  await press('Notifications');
  const expectCards = (count: number) =>
    waitFor(() => expect(screen.getAllByRole('button', { name: 'Delete notification' })).toHaveLength(count));
  await expectCards(10);
  await press('Load more');
  await expectCards(20);
  await press('Show less');
  await expectCards(10);
});

test('the preview of a notification leads to the list, which keeps what was only closed', async () => {
  openClient();
  await press('Network');
  await screen.findByText('Throughput', { exact: false });
  simulation.notifications.add('warning', NEWS);
  await screen.findByText(NEWS);
  await press('Close notification preview');
  await isGone(NEWS);

  simulation.notifications.add('error', 'The gateway Rome is down.');
  fireEvent.click(await screen.findByText('The gateway Rome is down.'));
  await screen.findByText('Clear all');
  screen.getByText('The gateway Rome is down.');
  screen.getByText(NEWS);
  await press(/^Notification settings/);
  await screen.findByText('Open notification settings');
});

test.each([
  ['Delete notification', '/delete_notification'],
  ['Clear all', '/delete_all_notifications'],
])('if "%s" fails, the notification stays, and the reason is shown until it works', async (name, on) => {
  openClient();
  await press('Notifications');
  const clear = async () => fireEvent.click((await screen.findAllByRole('button', { name }))[0] as HTMLElement);
  simulation.rule({ on, times: 1, reply: { status: 503, body: { error: 'The disk is full.' } } });
  await clear();
  await screen.findByText('The disk is full.');
  screen.getByText(OLDER);
  await clear();
  await isGone(OLDER);
  await isGone('The disk is full.');
});
