import { Activity, type ReactElement, type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { firstFormField } from './cursor.ts';
import { returnFocus } from './dialog/focus.ts';

interface ViewStackProps {
  /** Covers the view below for as long as it is there. Several that follow each other need a key each. */
  top: ReactElement | null | false;
  children: ReactNode;
}

/**
 * A view, and the one that stands in its place for a while, such as a form over its list. The view below keeps its
 * state and its place. The keyboard goes along: into a form's first field, and back to what opened it.
 */
export function ViewStack({ top, children }: ViewStackProps) {
  const below = useRef<HTMLDivElement>(null);
  return (
    <>
      <Activity mode={top ? 'hidden' : 'visible'}>
        <div ref={below} className="view">
          {children}
        </div>
      </Activity>
      {top && <TopView view={top} below={below} />}
    </>
  );
}

function TopView({ view, below }: { view: ReactElement; below: RefObject<HTMLElement | null> }) {
  const [opener] = useState(() => document.activeElement);
  useEffect(
    () => () => {
      if (!below.current) return;
      returnFocus(opener, below.current);
      // What opened the view may be gone, such as an entry that was deleted.
      if (document.activeElement === document.body) startAt(below.current.firstElementChild);
    },
    [below, opener],
  );
  return (
    <div key={view.key} ref={enter} className="view">
      {view}
    </div>
  );
}

function enter(view: HTMLElement | null): void {
  if (!view || view.contains(document.activeElement)) return;
  const dialog = document.querySelector('[aria-modal="true"]');
  if (!dialog || dialog.contains(view)) startAt(firstFormField(view) ?? view.firstElementChild);
}

/** What takes no focus by itself gets it all the same: the next Tab leads to the first control in it. */
function startAt(element: Element | null): void {
  if (!(element instanceof HTMLElement)) return;
  if (element.tabIndex < 0) element.tabIndex = -1;
  element.focus({ preventScroll: true });
}
