import { type ReactNode, useEffect, useRef, useState } from 'react';

interface LongListProps<Item> {
  sections: readonly { id: string; title: string; items: readonly Item[] }[];
  /** In pixels. All rows have the same height. */
  rowHeight: number;
  /** "radiogroup" if only one row can be selected. */
  role?: string;
  label: string;
  children: (item: Item) => ReactNode;
}

const TITLE_HEIGHT = 24;
/** Scrolling re-renders the list in steps of this size. Rows this far outside are also there, for the Tab key. */
const STEP = 240;

/** A list for thousands of rows inside a `files-scroll`. It only renders the visible ones. */
export function LongList<Item>({ sections, rowHeight, label, children, role = 'group' }: LongListProps<Item>) {
  const list = useRef<HTMLDivElement>(null);
  const [sight, setSight] = useState({ start: 0, height: 2 * STEP });
  useEffect(() => {
    const scroller = list.current?.closest('.files-scroll');
    if (!scroller) return;
    const follow = () => {
      const passed = scroller.getBoundingClientRect().top - (list.current?.getBoundingClientRect().top ?? 0);
      const next = { start: Math.floor(passed / STEP) * STEP, height: scroller.clientHeight };
      setSight((last) => (last.start === next.start && last.height === next.height ? last : next));
    };
    const observer = new ResizeObserver(follow);
    observer.observe(scroller);
    scroller.addEventListener('scroll', follow, { passive: true });
    return () => {
      observer.disconnect();
      scroller.removeEventListener('scroll', follow);
    };
  }, []);

  const semantics = { role, 'aria-label': label };
  let bottom = 0;
  return (
    <div ref={list} className="files-long-list" {...semantics}>
      {sections.map(({ id, title, items }) => {
        const top = bottom + (title ? TITLE_HEIGHT : 0);
        const height = items.length * rowHeight;
        bottom = top + height;
        const rowAt = (y: number) => Math.min(items.length, Math.max(0, Math.floor((y - top) / rowHeight)));
        const first = rowAt(sight.start - STEP);
        const shown = items.slice(first, rowAt(sight.start + sight.height + 2 * STEP) + 1);
        return (
          // biome-ignore lint/a11y/useSemanticElements: it groups options, not fields
          <div key={id} role="group" aria-label={title || undefined}>
            {title && (
              <div className="files-list-title" style={{ height: TITLE_HEIGHT }} aria-hidden="true">
                {title}
              </div>
            )}
            <div style={{ height, paddingBlockStart: first * rowHeight }}>{shown.map(children)}</div>
          </div>
        );
      })}
    </div>
  );
}
