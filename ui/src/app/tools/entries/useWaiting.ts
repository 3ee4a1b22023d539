import { useState } from 'react';

/** Marks a row while its text is being decrypted, which can take a while. */
export function useWaiting() {
  const [isWaiting, setWaiting] = useState(false);
  const wait = (work: Promise<unknown>) => {
    setWaiting(true);
    void work.finally(() => setWaiting(false));
  };
  return { className: isWaiting && 'entry-row--waiting', wait };
}
