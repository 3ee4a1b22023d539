import { expect, test } from 'vitest';
import type { DesktopWindow } from '../platform/types.ts';
import { createActiveAccount } from './activeAccount.ts';
import { createFakeServices } from './testing/fakeServices.ts';

test('tool windows learn the selected account, and each change of it once', () => {
  const services = createFakeServices();
  const { requests, messages } = createActiveAccount(services).handlers;
  const report = (email: string, company: string) =>
    messages['report-active-account']({} as DesktopWindow, { email, company });
  expect(requests['get-zivra-access']()).toMatchObject({ accountKnown: false, enabled: false });

  report('', '');
  report(' Ana@acme.example', 'Acme ');
  report('ana@acme.example', 'acme');
  expect(services.broadcasts.map(({ payload }) => payload)).toMatchObject([
    { accountKnown: true, accountKey: '' },
    { accountKnown: true, accountKey: 'ana@acme.example|acme' },
  ]);
  expect(requests['get-zivra-access']()).toMatchObject({ accountKey: 'ana@acme.example|acme' });
});
