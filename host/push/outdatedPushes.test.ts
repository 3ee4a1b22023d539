import { expect, test } from 'vitest';
import type { PushPayloads } from '../../contract/index.ts';
import { outdatedPushes } from './outdatedPushes.ts';

const from = { source: 'socket', ts: 1 } as const;
const state = (name: string, reason = '') => ({ state: name, abort: reason !== '', reason, ...from });
const question = { qkd_receive: 'Accept a.pdf?', ...from };

test.each<[string, PushPayloads['vpn-status'], PushPayloads['vpn-status'], boolean]>([
  ['the next state', state('connected'), state('connecting'), true],
  ['the plain end after its reason', state('disconnected'), state('disconnected', 'Wrong code'), false],
  ['a new attempt after a failed one', state('connecting'), state('disconnected', 'Wrong code'), true],
  ['a state after a question', state('connected'), question, false],
  ['a question after a state', question, state('connected'), false],
])('%s', (_name, newer, older, outdates) => {
  expect(outdatedPushes['vpn-status']?.(newer, older)).toBe(outdates);
});
