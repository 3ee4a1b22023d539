import { type RefObject, useEffect, useState } from 'react';

/** An element's inner width in whole pixels, live; 0 until it is known. */
export const useWidth = (element: RefObject<Element | null>): number => useExtent(element, 'width');
/** Its inner height likewise. */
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
