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
  /** The row that last had the focus, and its place in the blocks. */
  const [focused, setFocused] = useState<{ key: string; at: number } | null>(null);
  // If rows are added or removed before that row, the blocks move along with it. In another block, it would be a new
  // element without the focus.
  const focusedIndex = focused ? items.findIndex((item) => keyOf(item) === focused.key) : -1;
  const shift = focused && focusedIndex >= 0 ? focused.at - focusedIndex : 0;
  const firstBlock = Math.floor(shift / BLOCK_SIZE);
  const endBlock = Math.ceil((shift + items.length) / BLOCK_SIZE);
  const blocks = Array.from({ length: endBlock - firstBlock }, (_, at) => firstBlock + at);
  const semantics = { role, 'aria-label': label };
  return (
    <div className="long-list" {...semantics}>
      {blocks.map((number) => {
        const start = Math.max(0, number * BLOCK_SIZE - shift);
        const block = items.slice(start, (number + 1) * BLOCK_SIZE - shift);
        const isWanted = block.some((item) => [wantedKey, focused?.key].includes(keyOf(item)));
        return (
          <Block
            key={number}
            isWanted={isWanted}
            height={block.length * rowHeight}
            onRowHeight={start === 0 ? setRowHeight : undefined}
          >
            {() =>
              block.map((item, at) => {
                const key = keyOf(item);
                const place = { 'aria-posinset': start + at + 1, 'aria-setsize': items.length };
                return (
                  // biome-ignore lint/a11y/noStaticElementInteractions: the focus is that of the row's controls
                  <div
                    key={key}
                    {...(role === 'list' && { role: 'listitem', ...place })}
                    onFocus={() => key !== focused?.key && setFocused({ key, at: start + at + shift })}
                  >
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
  const isRendered = isNear || isWanted;
  return (
    <div ref={block} role="none" style={isRendered ? undefined : { height }}>
      {isRendered && children()}
    </div>
  );
}

function scrollerOf(element: HTMLElement): HTMLElement | null {
  const parent = element.parentElement;
  return parent && !/auto|scroll/.test(getComputedStyle(parent).overflowY) ? scrollerOf(parent) : parent;
}
