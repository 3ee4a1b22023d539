import { LIST_PAGE_SIZE, type PagedEntries } from './protectionService.ts';

export interface ListPage<Entry> {
  /** Counted from 0. */
  page: number;
  entries: Entry[];
  /** The number of entries on all pages. */
  total: number;
}

export const pageCount = (total: number): number => Math.max(1, Math.ceil(total / LIST_PAGE_SIZE));

/** Reads a page. If it is empty, for example after a deletion, reads the last page with entries instead. */
export async function readListPage<Entry>(
  read: (offset: number) => Promise<PagedEntries<Entry>>,
  page: number,
): Promise<ListPage<Entry>> {
  const { entries, total } = await read(page * LIST_PAGE_SIZE);
  const previous = Math.min(page, pageCount(total)) - 1;
  return entries.length > 0 || previous < 0 ? { page, entries, total } : readListPage(read, previous);
}

/** Does the same for a list that was loaded completely. */
export function listPageOf<Entry>(all: readonly Entry[], wanted: number): ListPage<Entry> {
  const page = Math.min(wanted, pageCount(all.length) - 1);
  return { page, entries: all.slice(page * LIST_PAGE_SIZE, (page + 1) * LIST_PAGE_SIZE), total: all.length };
}

/** For example "21–40 / 45". */
export function placeInList({ page, total }: ListPage<unknown>): string {
  const last = Math.min((page + 1) * LIST_PAGE_SIZE, total);
  return `${(page * LIST_PAGE_SIZE + 1).toLocaleString()}–${last.toLocaleString()} / ${total.toLocaleString()}`;
}
