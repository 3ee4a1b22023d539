import { useEffect, useEffectEvent } from 'react';

/** Calls `end` after something was shown for this time. The time starts again whenever `shown` changes. */
export function useExpiry(shown: unknown, milliseconds: number, end: () => void): void {
  const onExpiry = useEffectEvent(end);
  useEffect(() => {
    if (!shown) return;
    const timer = setTimeout(() => onExpiry(), milliseconds);
    return () => clearTimeout(timer);
  }, [shown, milliseconds]);
}
