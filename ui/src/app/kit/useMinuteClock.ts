import { useEffect, useState } from 'react';
import { useDocumentVisible } from '../visibility.ts';

/** The current time, updated every minute. Paused while the window is hidden. */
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
