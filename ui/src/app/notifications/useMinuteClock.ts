import { useEffect, useState } from 'react';
import { useDocumentVisible } from '../visibility.ts';

/** The time, moving on once a minute; it stands still while nobody can see the page. */
export function useMinuteClock(): number {
  const [now, setNow] = useState(() => Date.now());
  const visible = useDocumentVisible();
  useEffect(() => {
    if (!visible) return;
    const tick = () => setNow(Date.now());
    tick();
    const timer = setInterval(tick, 60_000);
    return () => clearInterval(timer);
  }, [visible]);
  return now;
}
