import { expect, test } from 'vitest';
import {
  addEntries,
  applyChanges,
  type Changes,
  changesSince,
  deleteEntry,
  editEntry,
  joinChanges,
  restoreEntry,
} from './changes.ts';
import type { StoredEntry } from './storedEntry.ts';

const a: StoredEntry = { id: 'a', createdAt: 1, url: 'a', secret: { cipherText: 'old' } };
const b: StoredEntry = { id: 'b', createdAt: 2, url: 'b' };
const all = (...changes: Changes[]) => changes.reduce(joinChanges);

test('each side keeps the fields that only it has changed; of the others the newer version counts', () => {
  const own = editEntry(a, { url: 'here', note: 'here' }, 10);
  const there = { ...a, secret: { cipherText: 'new' }, note: 'there', updatedAt: 20 };
  expect(applyChanges(own, [there, b])).toEqual([{ ...there, url: 'here' }, b]);
  expect(applyChanges(own, [{ ...there, updatedAt: 5 }, b])[0]).toMatchObject({
    url: 'here',
    note: 'here',
    secret: { cipherText: 'new' },
    updatedAt: 10,
  });
});

test('what was deleted stays so, unless somebody has written in it since', () => {
  expect(applyChanges(deleteEntry(a), [a, b])).toEqual([b]);
  expect(applyChanges(deleteEntry(a), [{ ...a, updatedAt: 9 }, b])).toHaveLength(2);
  expect(applyChanges(editEntry(a, { url: 'here' }, 10), [])).toMatchObject([{ id: 'a', url: 'here' }]);
});

test('a delete that was taken back is no delete, even when the backend has carried it out', () => {
  const taken = all(deleteEntry(a), restoreEntry(a));
  const restored = { ...a, updatedAt: 2 };
  expect(applyChanges(taken, [b])).toEqual([restored, b]);
  expect(applyChanges(taken, [a, b])).toEqual([restored, b]);
  // A second window had deleted it too, and could not say so until now.
  expect(applyChanges(deleteEntry(a), [restored, b])).toEqual([restored, b]);
  expect(applyChanges(all(restoreEntry(a), deleteEntry(a)), [b])).toEqual([restored, b]);
  // What another window has written in it since it was deleted stays, also when it is edited next.
  const edited = all(taken, editEntry(restored, { url: 'x' }, 30));
  expect(applyChanges(edited, [{ ...a, note: 'there', updatedAt: 20 }])).toMatchObject([{ url: 'x', note: 'there' }]);
});

test('several changes of an entry are one, and of those that were sent only the later part is left', () => {
  const [added, edited] = [addEntries([a]), editEntry(a, { url: 'x' }, 10)];
  const both = all(added, edited);
  expect(applyChanges(both, [])).toMatchObject([{ url: 'x', updatedAt: 10 }]);
  expect(applyChanges(all(both, deleteEntry({ ...a, updatedAt: 10 })), [{ ...a, updatedAt: 10 }])).toEqual([]);
  expect(changesSince(both, both).size).toBe(0);
  // The entry was deleted elsewhere after the backend had it, but somebody has written in it here since.
  expect(applyChanges(changesSince(added, both), [])).toMatchObject([{ url: 'x' }]);
  expect(applyChanges(changesSince(added, both), [{ ...a, note: 'there' }])).toMatchObject([
    { url: 'x', note: 'there' },
  ]);
});

test('an edit is newer than what it replaces, also after the clock was set back', () => {
  const before = { ...a, updatedAt: 100 };
  expect(applyChanges(editEntry(before, { url: 'x' }, 50), [before])).toMatchObject([{ url: 'x', updatedAt: 101 }]);
});

test('entries that no screen can show are left alone', () => {
  const strange = { label: 'no id' };
  expect(applyChanges(deleteEntry(a), [strange, a, b])).toEqual([strange, b]);
});
