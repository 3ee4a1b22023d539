import { fireEvent, screen } from '@testing-library/react';
import { beforeAll, expect, test } from 'vitest';
import type { AuthResultPayload } from '../../../../contract/index.ts';
import { openClient } from '../../testing/client.tsx';
import { pass, press } from '../../testing/user.ts';
import { startLanguages } from '../i18n.ts';

beforeAll(startLanguages);

/** Opens the sign-in page, where the simulated user needs a moment. */
async function beginSignIn() {
  const client = openClient();
  await press('Corvane accounts');
  await press('Network Access Profiles');
  await press('Add network access profile');
  fireEvent.click(await screen.findByText('Automatic Set Up'));
  fireEvent.click(await screen.findByText('Microsoft AD'));
  await press('Log In with AD');
  await screen.findByText('Continue Authentication');
  return client;
}

test('a directory sign-in adds the certificate that the user selects', async () => {
  await beginSignIn();
  await press('Field office');
  await press('Next');
  await screen.findByText('Preparing New Profile');
  await screen.findByText('Field office');
  expect(screen.queryByText('Ana Ruiz - Laptop')).toBeNull();
});

test.each<[string, AuthResultPayload, string | RegExp]>([
  ['was refused', { auth_page: 'auth_failed.html', error: 'Your account is locked.' }, 'Your account is locked.'],
  ['found no certificates', { auth_page: 'auth_no_certificates.html', auth_provider: 'ad' }, /^No certificates/],
])('a directory sign-in that %s says so, and can be repeated', async (_case, result, reason) => {
  const { push } = await beginSignIn();
  push('ad-auth-result', result);
  await screen.findByText(reason);
  // A result that arrives after the first one does not count.
  await pass(5000);
  screen.getByText(reason);
  await press('Log In with AD');
  await press('Field office');
});

test('a directory sign-in that was cancelled has no result', async () => {
  await beginSignIn();
  await press('Cancel');
  await screen.findByRole('button', { name: 'Toggle VPN connection' });
  await pass(5000);
  expect(screen.queryByText('Select A Certificate')).toBeNull();
  await press('Corvane accounts');
  await press('Network Access Profiles');
  await screen.findByRole('button', { name: 'Add network access profile' });
});
