import { type RefObject, useEffect, useEffectEvent } from 'react';

const isWithin = (target: EventTarget | null, ...places: (Element | null)[]): boolean =>
  target instanceof Node && places.some((place) => place?.contains(target));

/**
 * A popover does not move with its anchor: whatever may move that closes it, and so does a press
 * anywhere else.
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
    const onPress = ({ target }: Event) => {
      if (!isWithin(target, popover.current, anchor.current)) dismiss();
    };
    const onScroll = ({ target }: Event) => {
      if (!isWithin(target, popover.current)) dismiss();
    };
    document.addEventListener('pointerdown', onPress, { capture: true, signal });
    document.addEventListener('scroll', onScroll, { capture: true, signal });
    window.addEventListener('resize', () => dismiss(), { signal });
    window.addEventListener('blur', () => dismiss(), { signal });
    return () => listening.abort();
  }, [popover, anchor]);
}
