import { useState } from 'react';

/** For a row whose text is still sealed: opening it can take a while, and the row has to say so. */
export function useWaiting() {
  const [isWaiting, setWaiting] = useState(false);
  const wait = (work: Promise<unknown>) => {
    setWaiting(true);
    void work.finally(() => setWaiting(false));
  };
  return { className: isWaiting && 'entry-row--waiting', wait };
}
