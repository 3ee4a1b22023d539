import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import {
  addTransferRecord,
  clearTransferHistory,
  type NewTransferRecord,
  readTransferHistory,
  recentTransferPeers,
  TRANSFER_HISTORY_CHANGED_EVENT,
  TRANSFER_HISTORY_KEY,
  transferAccountKey,
  updateTransferRecord,
  useTransferHistory,
} from './transferHistory.ts';

const ANA = 'ana@acme.example|acme|lnx-1';
const record = (changes: Partial<NewTransferRecord> = {}): NewTransferRecord => ({
  kind: 'sent',
  outcome: 'success',
  fileName: 'plan.pdf',
  fileSize: 5,
  peers: [{ name: 'Ben', id: 'B-1' }],
  at: 1000,
  detail: '',
  ...changes,
});
const stored = (value: unknown) => localStorage.setItem(TRANSFER_HISTORY_KEY, JSON.stringify(value));

beforeEach(() => localStorage.clear());

test('an account is identified by its e-mail address, company and device, in any letter case', () => {
  expect(transferAccountKey({ email: ' Ana@Acme.example\r', company_name: 'Acme Ltd', deviceId: 'LNX-1' })).toBe(
    'ana@acme.example|acme ltd|lnx-1',
  );
  expect(transferAccountKey({ companyName: 'acme' })).toBe('');
  expect(addTransferRecord('', record())).toBe('');
});

test.each([['[]'], ['7'], ['{broken'], [`{"${ANA}":"no list"}`]])('%s is an empty history', (text) => {
  localStorage.setItem(TRANSFER_HISTORY_KEY, text);
  expect(readTransferHistory(ANA)).toEqual([]);
  addTransferRecord(ANA, record());
  expect(readTransferHistory(ANA)).toHaveLength(1);
});

test('invalid records in the storage are corrected or skipped', () => {
  const entry = { ...record(), id: 'a' };
  stored({
    [ANA]: [
      { ...entry, fileSize: '12', peers: ['Carla', { id: 'abc' }, {}, 7], fileName: ' a\r\nb ' },
      { ...entry, fileSize: null },
      { ...entry, fileSize: -1 },
      { ...entry, kind: 'Sent' },
      { ...entry, fileName: ' ' },
      null,
    ],
  });
  const [first, ...others] = readTransferHistory(ANA);
  expect(first).toMatchObject({
    fileSize: 12,
    fileName: 'a\nb',
    peers: [
      { name: 'Carla', id: '' },
      { name: 'abc', id: 'abc' },
    ],
  });
  // An unknown size is not read as 0.
  expect(others.map(({ fileSize }) => fileSize)).toEqual([null, null]);
});

test('the newest 200 records are kept, and a record can be corrected', () => {
  for (let number = 0; number <= 200; number += 1) addTransferRecord(ANA, record({ fileName: `${number}.pdf` }));
  const list = readTransferHistory(ANA);
  expect([list.length, list[0]?.fileName, list.at(-1)?.fileName]).toEqual([200, '200.pdf', '1.pdf']);

  const id = addTransferRecord(ANA, record({ outcome: 'cancelled', detail: 'Why' }));
  updateTransferRecord(ANA, id, { outcome: 'success', detail: '' });
  updateTransferRecord(ANA, id, { fileName: '' });
  expect(readTransferHistory(ANA)[0]).toMatchObject({ id, outcome: 'success', detail: '', fileName: 'plan.pdf' });
});

test('files with thousands of recipients neither fill the storage nor replace other records', () => {
  const peers = Array.from({ length: 5000 }, (_, number) => ({ name: `Person ${number}`, id: `LNX-${number}` }));
  stored({ [ANA]: [{ ...record({ peers }), id: 'a' }] });
  for (let number = 1; number < 200; number += 1) addTransferRecord(ANA, record({ peers }));
  updateTransferRecord(ANA, 'a', { detail: 'Why' });
  const counts = readTransferHistory(ANA).map((one) => one.peers.length + one.morePeers);
  expect(counts).toEqual(Array(200).fill(5000));
  expect(localStorage.getItem(TRANSFER_HISTORY_KEY)?.length).toBeLessThan(500_000);
});

test('a view only shows changes of its own account, and a failed write is not a change', () => {
  addTransferRecord('other', record());
  const { result } = renderHook(() => useTransferHistory(ANA));
  act(() => void addTransferRecord(ANA, record()));
  expect(result.current).toHaveLength(1);

  const changed = vi.fn();
  window.addEventListener(TRANSFER_HISTORY_CHANGED_EVENT, changed);
  const full = () => {
    throw new Error('QuotaExceededError');
  };
  const kept = localStorage.getItem(TRANSFER_HISTORY_KEY);
  vi.stubGlobal('localStorage', { getItem: () => kept, setItem: full });
  addTransferRecord(ANA, record());
  expect(changed).not.toHaveBeenCalled();
  vi.unstubAllGlobals();

  act(() => clearTransferHistory(ANA));
  clearTransferHistory(ANA);
  expect(result.current).toEqual([]);
  expect(readTransferHistory('other')).toHaveLength(1);
  expect(changed).toHaveBeenCalledOnce();
});

test('recent peers are the recipients of successful transfers, without duplicates', () => {
  const to = (id: string, changes: Partial<NewTransferRecord> = {}) =>
    addTransferRecord(ANA, record({ peers: [{ name: id, id }], ...changes }));
  to('C', { kind: 'drive' });
  to('B', { outcome: 'failed' });
  to('a');
  to('A');
  expect(recentTransferPeers(readTransferHistory(ANA), 'sent')).toEqual([{ name: 'A', id: 'A' }]);
});
