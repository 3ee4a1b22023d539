import { useEffect, useEffectEvent } from 'react';

/** Ends what stands on the screen only for a while; another one in its place has all its time before it. */
export function useExpiry(shown: unknown, milliseconds: number, end: () => void): void {
  const onExpiry = useEffectEvent(end);
  useEffect(() => {
    if (!shown) return;
    const timer = setTimeout(() => onExpiry(), milliseconds);
    return () => clearTimeout(timer);
  }, [shown, milliseconds]);
}
