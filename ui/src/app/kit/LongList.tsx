import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';

/** For rows that are not list items, such as radio buttons, and therefore have to report their place themselves. */
export interface PlaceInList {
  'aria-posinset': number;
  'aria-setsize': number;
}

interface LongListProps<Item> {
  items: readonly Item[];
  keyOf: (item: Item) => string;
  /** "none" if the rows have a role of their own. */
  role?: 'list' | 'none';
  label?: string;
  /** The key of an item that is always rendered, for example because the page is about to scroll to it. */
  wantedKey?: string | null;
  children: (item: Item, place: PlaceInList) => ReactNode;
}

const BLOCK_SIZE = 20;
/** Blocks are rendered this long before they become visible, so that they can be scrolled to, also with the Tab key. */
const MARGIN = '800px';

/** A list for thousands of rows. It renders them in blocks, and only those near the visible part of the page. */
export function LongList<Item>(props: LongListProps<Item>) {
  const { items, keyOf, role = 'list', label, wantedKey, children } = props;
  /** In pixels. Measured in the first block, for those that are not rendered. */
  const [rowHeight, setRowHeight] = useState(60);
  const starts = Array.from({ length: Math.ceil(items.length / BLOCK_SIZE) }, (_, block) => block * BLOCK_SIZE);
  const semantics = { role, 'aria-label': label };
  return (
    <div className="long-list" {...semantics}>
      {starts.map((start) => {
        const block = items.slice(start, start + BLOCK_SIZE);
        const isWanted = wantedKey ? block.some((item) => keyOf(item) === wantedKey) : false;
        return (
          <Block
            key={start}
            isWanted={isWanted}
            height={block.length * rowHeight}
            onRowHeight={start === 0 ? setRowHeight : undefined}
          >
            {() =>
              block.map((item, at) => {
                const place = { 'aria-posinset': start + at + 1, 'aria-setsize': items.length };
                return (
                  <div key={keyOf(item)} {...(role === 'list' && { role: 'listitem', ...place })}>
                    {children(item, place)}
                  </div>
                );
              })
            }
          </Block>
        );
      })}
    </div>
  );
}

interface BlockProps {
  isWanted: boolean;
  height: number;
  /** Only for the first block. */
  onRowHeight: ((height: number) => void) | undefined;
  children: () => ReactNode;
}

function Block({ isWanted, height, onRowHeight, children }: BlockProps) {
  const block = useRef<HTMLDivElement>(null);
  const [isNear, setNear] = useState(onRowHeight !== undefined);
  const [hasFocus, setHasFocus] = useState(false);
  // While another view covers the list, the browser would report that no block is near. Layout effects end before that.
  useLayoutEffect(() => {
    if (!block.current) return;
    const follow = (entries: IntersectionObserverEntry[]) => {
      const { isIntersecting, boundingClientRect, target } = entries.at(-1) as IntersectionObserverEntry;
      setNear(isIntersecting);
      if (target.childElementCount > 0) onRowHeight?.(boundingClientRect.height / target.childElementCount);
    };
    const observer = new IntersectionObserver(follow, { root: scrollerOf(block.current), rootMargin: MARGIN });
    observer.observe(block.current);
    return () => observer.disconnect();
  }, [onRowHeight]);
  const isRendered = isNear || isWanted || hasFocus;
  return (
    <div
      ref={block}
      role="none"
      style={isRendered ? undefined : { height }}
      onFocus={() => setHasFocus(true)}
      // If the whole window loses the focus, the element keeps it.
      onBlur={({ currentTarget, relatedTarget }) =>
        setHasFocus(currentTarget.contains((relatedTarget as Element | null) ?? document.activeElement))
      }
    >
      {isRendered && children()}
    </div>
  );
}

function scrollerOf(element: HTMLElement): HTMLElement | null {
  const parent = element.parentElement;
  return parent && !/auto|scroll/.test(getComputedStyle(parent).overflowY) ? scrollerOf(parent) : parent;
}
