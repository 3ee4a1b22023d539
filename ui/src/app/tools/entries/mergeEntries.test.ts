import { expect, test } from 'vitest';
import { putEntry, removal } from './changes.ts';
import { applyChange, type ChangedList, mergeEntries, type StoredEntry } from './mergeEntries.ts';

const base: StoredEntry[] = [
  { id: 'a', createdAt: 1, url: 'a', secret: { cipherText: 'old' } },
  { id: 'b', createdAt: 2, url: 'b' },
];
const [a = {}, b = {}] = base;
const since = (...changes: Parameters<typeof applyChange>[1][]) =>
  changes.reduce<ChangedList>(applyChange, { entries: base, base, removed: [] });

test('each side keeps the fields that only it has changed; of the others the newer version counts', () => {
  const own = since(putEntry(a, { url: 'here', note: 'here' }, 10));
  const there = { ...a, secret: { cipherText: 'new' }, note: 'there', updatedAt: 20 };
  expect(mergeEntries(own, [there, b])[0]).toEqual({ ...there, url: 'here' });
  expect(mergeEntries(own, [{ ...there, updatedAt: 5 }, b])[0]).toMatchObject({
    url: 'here',
    note: 'here',
    secret: { cipherText: 'new' },
    updatedAt: 10,
  });
});

test('what was deleted stays so, unless somebody has written in it since', () => {
  const gone = since(removal(a).remove);
  expect(mergeEntries(gone, base)).toEqual([b]);
  expect(mergeEntries(gone, [{ ...a, updatedAt: 9 }, b])).toHaveLength(2);
  const edited = since(putEntry(a, { url: 'here' }, 10));
  expect(mergeEntries(edited, [])).toMatchObject([{ id: 'a', url: 'here' }]);
});

test('a delete that was taken back is no delete, even when the backend has carried it out', () => {
  const { remove, restore } = removal(a);
  const taken = since(remove, restore);
  expect(mergeEntries(taken, [b])).toEqual([a, b]);
  expect(mergeEntries(taken, base)).toEqual(base);
});

test('an edit is newer than what it replaces, also after the clock was set back', () => {
  const [edited] = putEntry({ ...a, updatedAt: 100 }, { url: 'x' }, 50)([{ ...a, updatedAt: 100 }]);
  expect(edited).toMatchObject({ url: 'x', updatedAt: 101 });
});

test('entries that no screen can show are left alone', () => {
  const strange = { label: 'no id' };
  expect(mergeEntries(since(removal(a).remove), [strange, ...base])).toEqual([strange, b]);
});
