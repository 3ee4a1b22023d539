import { type RefObject, useEffect, useState } from 'react';

/** The element's current inner width in whole pixels; 0 until it was measured. */
export const useWidth = (element: RefObject<Element | null>): number => useExtent(element, 'width');
/** The same for the inner height. */
export const useHeight = (element: RefObject<Element | null>): number => useExtent(element, 'height');

function useExtent(element: RefObject<Element | null>, side: 'width' | 'height'): number {
  const [extent, setExtent] = useState(0);
  useEffect(() => {
    if (!element.current) return;
    const observer = new ResizeObserver(([entry]) => setExtent(Math.floor(entry?.contentRect[side] ?? 0)));
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element, side]);
  return extent;
}
