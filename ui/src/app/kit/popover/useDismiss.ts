import { type RefObject, useEffect, useEffectEvent } from 'react';

const isWithin = (target: EventTarget | null, ...places: (Node | null)[]): boolean =>
  target instanceof Node && places.some((place) => place?.contains(target));

/**
 * Closes a popover when the user clicks outside of it, or leaves it with Tab. It also closes when its anchor scrolls or
 * the window changes, because it would not move together with its anchor. Without an anchor element, it closes when
 * anything scrolls.
 */
export function useDismiss(
  popover: RefObject<Element | null>,
  anchor: RefObject<Element | null>,
  onDismiss: () => void,
): void {
  const dismiss = useEffectEvent(onDismiss);
  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    const onLeave = ({ target }: Event) => {
      if (!isWithin(target, popover.current, anchor.current)) dismiss();
    };
    const onScroll = ({ target }: Event) => {
      const moved = anchor.current ? isWithin(anchor.current, target as Node) : !isWithin(target, popover.current);
      if (moved) dismiss();
    };
    document.addEventListener('pointerdown', onLeave, { capture: true, signal });
    document.addEventListener('focusin', onLeave, { signal });
    document.addEventListener('scroll', onScroll, { capture: true, signal });
    window.addEventListener('resize', () => dismiss(), { signal });
    window.addEventListener('blur', () => dismiss(), { signal });
    return () => listening.abort();
  }, [popover, anchor]);
}
