import { prefersReducedMotion } from '../kit/media.ts';
import type { ScrollMode } from './settingsSections.ts';

const MARGIN_ABOVE = 12;
/** The height of the navigation bar, which covers the end of the page. */
const RESERVE_BELOW = 84;

interface RowPlace {
  /** From the top of the page's content to the row. */
  top: number;
  height: number;
  /** How far the page is scrolled. */
  position: number;
  visibleHeight: number;
  contentHeight: number;
}

/** The scroll position at which the row is at the top, or anywhere in view. */
export function settingsScrollPosition(place: RowPlace, mode: ScrollMode): number {
  const { top, height, position, visibleHeight, contentHeight } = place;
  const above = top - MARGIN_ABOVE;
  const view = visibleHeight - RESERVE_BELOW;
  const bottom = top + height;
  let target = position;
  if (mode === 'top' || above < position) target = above;
  if (mode === 'inView' && bottom > position + view) target = Math.min(bottom - view, above);
  return Math.max(0, Math.min(target, contentHeight - visibleHeight));
}

export function scrollSettingsRowIntoView(row: Element, mode: ScrollMode): void {
  const page = row.closest('.q-page');
  if (!page) return;
  const { top, height } = row.getBoundingClientRect();
  const { scrollTop: position, clientHeight: visibleHeight, scrollHeight: contentHeight } = page;
  const place = { top: top - page.getBoundingClientRect().top + position, height };
  const target = settingsScrollPosition({ ...place, position, visibleHeight, contentHeight }, mode);
  if (Math.abs(target - position) <= 1) return;
  page.scrollTo({ top: target, behavior: prefersReducedMotion() ? 'instant' : 'smooth' });
}
