import { screen } from '@testing-library/react';
import { beforeAll, expect, test } from 'vitest';
import { openClient } from '../../../testing/client.tsx';
import { pass, press, write } from '../../../testing/user.ts';
import { startLanguages } from '../../i18n.ts';

beforeAll(startLanguages);

async function ask(question: string): Promise<void> {
  await write('Ask ZIVRA anything…', question);
  await press('Send');
  await pass(3000);
}

test('the assistant only answers and acts with the consent of the user', async () => {
  openClient();
  const actions = () => simulation.journal().filter(({ action }) => action === 'zivra_run_capability');
  await press('Tools');
  await press(/^Open ZIVRA/);
  await press('No thanks');
  await press('I understand');
  simulation.zivra.fail('provider_rate_limited');
  await ask('How much space is left?');
  await screen.findByText(/at its limit right now/);
  await ask('How much space is left?');
  await screen.findByText('212 GB');
  expect(screen.queryByRole('alert')).toBeNull();

  await press('Open menu');
  await press('+ New conversation');
  await ask('Start a scan');
  await press('Cancel');
  await ask('Start a full scan');
  await press('Open menu');
  await press('How much space is left?');
  expect(screen.queryByText('Confirm')).toBeNull();
  await press('Open menu');
  await press('Start a scan');
  await press('Confirm');
  await screen.findByText(/^Done/);
  expect(actions()).toMatchObject([{ capability: 'scan.full_start' }]);

  await press('Open menu');
  await press('Withdraw my agreement');
  await screen.findByText('Before you start');
  expect(screen.queryByRole('textbox')).toBeNull();
  await press('I understand');
  await press('Open menu');
  await screen.findByText('How much space is left?');
  expect(screen.queryByText('Start a scan')).toBeNull();

  simulation.zivra.decide({ enabled: false });
  await screen.findByText('ZIVRA Isn’t Enabled for You');
});
