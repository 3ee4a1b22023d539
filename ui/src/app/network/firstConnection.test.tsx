import { fireEvent, screen } from '@testing-library/react';
import { beforeAll, test } from 'vitest';
import { openClient } from '../../testing/client.tsx';
import { press } from '../../testing/user.ts';
import { startLanguages } from '../i18n.ts';

beforeAll(startLanguages);

const enterCode = async (code: string) => {
  fireEvent.paste(await screen.findByLabelText('1/6'), { clipboardData: { getData: () => code } });
  await press('Next');
};

test.each([
  ['was scanned', {}, () => screen.findByAltText('MFA QR code'), 'Continue'],
  [
    'could not be loaded',
    { reply: { status: 500, body: { error: 'The file is damaged.' } } },
    () => screen.findByText('The file is damaged.'),
    '×',
  ],
])('the first connection continues after its QR code %s', async (_case, answer, seeDialog, close) => {
  openClient({ scene: 'qr' });
  simulation.rule({ on: '/get_qrcode', ...answer });
  await press('Network');
  await press('Toggle VPN connection');
  await enterCode('123456');
  await seeDialog();
  fireEvent.click(screen.getByText(close));
  await enterCode('123456');
  await screen.findByText('Connected');
});
