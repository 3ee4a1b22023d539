import { expect, test, vi } from 'vitest';
import { eventually } from '../../platform/testing/eventually.ts';
import { createFakeServices } from '../testing/fakeServices.ts';
import { createSignInStart } from './signIn.ts';

test.each([
  [{ auth_url: 'https://login.example/' }, ['https://login.example/']],
  [{ status: 'error', error: 'no server' }, []],
])('the answer %j reaches the pages and opens %j', async (answer, opened) => {
  const services = createFakeServices();
  services.answer = () => answer;
  const openAuthWindow = vi.fn();
  createSignInStart(services, openAuthWindow).handlers.messages['trigger-ad-auth']();

  await eventually(() => expect(services.broadcasts).toEqual([{ channel: 'auth-started', payload: answer }]));
  expect(openAuthWindow.mock.calls.flat()).toEqual(opened);
});

test('the page is told if a sign-in cannot start', async () => {
  const services = createFakeServices();
  services.answer = () => Promise.reject(new Error('Python IPC timeout (120000ms)'));
  createSignInStart(services, vi.fn()).handlers.messages['trigger-ad-auth']();

  const payload = { status: 'error', error: '' };
  await eventually(() => expect(services.broadcasts).toEqual([{ channel: 'auth-started', payload }]));
});
