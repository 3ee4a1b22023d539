import { useEffect, useState } from 'react';
import type { DecryptedSecrets } from '../entries/decryptedSecrets.ts';
import type { NoteTexts, SecureNote } from './note.ts';

/** Opens the notes one by one, for the search and for the previews; their texts come together when all are open. */
export function useNoteTexts(notes: readonly SecureNote[], secrets: DecryptedSecrets): NoteTexts {
  const [texts, setTexts] = useState<NoteTexts>(new Map());
  useEffect(() => {
    let isOver = false;
    const openAll = async () => {
      for (const { secret } of notes) {
        if (isOver) return;
        // One that does not open is found by its title only.
        if (secrets.peek(secret) === undefined) await secrets.decrypt(secret).catch(() => secrets.remember(secret, ''));
      }
      if (!isOver) setTexts(new Map(notes.map(({ id, secret }) => [id, secrets.peek(secret) ?? ''])));
    };
    void openAll();
    return () => {
      isOver = true;
    };
  }, [notes, secrets]);
  return texts;
}
