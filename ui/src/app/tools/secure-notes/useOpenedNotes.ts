import { useEffect, useState } from 'react';
import type { OpenedSecrets } from '../entries/openedSecrets.ts';
import type { SecureNote } from './note.ts';

/** Opens the notes one by one, for the search and for the previews. Draws anew when it is through with them. */
export function useOpenedNotes(notes: readonly SecureNote[], secrets: OpenedSecrets): void {
  const [, setOpened] = useState(0);
  useEffect(() => {
    const closed = notes.filter(({ secret }) => secrets.peek(secret) === undefined);
    if (closed.length === 0) return;
    let isOver = false;
    const openAll = async () => {
      for (const { secret } of closed) {
        if (isOver) return;
        // One that does not open is found by its title only.
        await secrets.open(secret).catch(() => secrets.remember(secret, ''));
      }
      if (!isOver) setOpened((passes) => passes + 1);
    };
    void openAll();
    return () => {
      isOver = true;
    };
  }, [notes, secrets]);
}
