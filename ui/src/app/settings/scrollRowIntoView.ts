import { prefersReducedMotion } from '../kit/media.ts';
import type { ScrollMode } from './settingsSections.ts';

const MARGIN_ABOVE = 12;
/** What the navigation bar covers. */
const RESERVE_BELOW = 84;

interface RowPlace {
  /** Of the row, within the scrolled content. */
  top: number;
  height: number;
  /** Of the page that scrolls. */
  position: number;
  visibleHeight: number;
  contentHeight: number;
}

/** Where the page has to stand so that the row is seen: at the top, or merely in view. */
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
