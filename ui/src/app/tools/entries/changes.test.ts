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

test('changes to different fields are merged; if both sides changed the same field, the newer version counts', () => {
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

test('a deleted entry stays deleted, unless it was edited later', () => {
  expect(applyChanges(deleteEntry(a), [a, b])).toEqual([b]);
  expect(applyChanges(deleteEntry(a), [{ ...a, updatedAt: 9 }, b])).toHaveLength(2);
  expect(applyChanges(editEntry(a, { url: 'here' }, 10), [])).toMatchObject([{ id: 'a', url: 'here' }]);
});

test('undoing a deletion restores the entry, even if the backend has already deleted it', () => {
  const undone = all(deleteEntry(a), restoreEntry(a));
  const restored = { ...a, updatedAt: 2 };
  expect(applyChanges(undone, [b])).toEqual([restored, b]);
  expect(applyChanges(undone, [a, b])).toEqual([restored, b]);
  // Another window deleted it too, but its change arrives late.
  expect(applyChanges(deleteEntry(a), [restored, b])).toEqual([restored, b]);
  expect(applyChanges(all(restoreEntry(a), deleteEntry(a)), [b])).toEqual([restored, b]);
  // Edits of another window since the deletion are kept, even if the entry is edited again here.
  const edited = all(undone, editEntry(restored, { url: 'x' }, 30));
  expect(applyChanges(edited, [{ ...a, note: 'there', updatedAt: 20 }])).toMatchObject([{ url: 'x', note: 'there' }]);
});

test('changes of the same entry are combined, and those that were sent are removed from them', () => {
  const [added, edited] = [addEntries([a]), editEntry(a, { url: 'x' }, 10)];
  const both = all(added, edited);
  expect(applyChanges(both, [])).toMatchObject([{ url: 'x', updatedAt: 10 }]);
  expect(applyChanges(all(both, deleteEntry({ ...a, updatedAt: 10 })), [{ ...a, updatedAt: 10 }])).toEqual([]);
  expect(changesSince(both, both).size).toBe(0);
  // The entry was sent and then deleted elsewhere, but it has been edited here since.
  expect(applyChanges(changesSince(added, both), [])).toMatchObject([{ url: 'x' }]);
  expect(applyChanges(changesSince(added, both), [{ ...a, note: 'there' }])).toMatchObject([
    { url: 'x', note: 'there' },
  ]);
});

test('an edit is newer than the previous version, even if the clock was set back', () => {
  const before = { ...a, updatedAt: 100 };
  expect(applyChanges(editEntry(before, { url: 'x' }, 50), [before])).toMatchObject([{ url: 'x', updatedAt: 101 }]);
});

test('invalid entries are kept unchanged', () => {
  const strange = { label: 'no id' };
  expect(applyChanges(deleteEntry(a), [strange, a, b])).toEqual([strange, b]);
});
