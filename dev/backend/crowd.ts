import type { Page, PageQuery } from '../../contract/endpoints/protectionService.ts';

/**
 * Tens of thousands of things in a few bytes of state: each is made from its number when it is asked for,
 * and those that are gone are remembered.
 */
export interface Crowd {
  count: number;
  gone: number[];
}

export const crowdOf = (count: number): Crowd => ({ count, gone: [] });

/** Makes those that are left, the first one first. */
export function present<One>({ count, gone }: Crowd, make: (number: number) => One): One[] {
  const missing = new Set(gone);
  return Array.from({ length: count }, (_, number) => number)
    .filter((number) => !missing.has(number))
    .map(make);
}

export const pageOf = <One>(all: One[], { offset, limit }: PageQuery): Page<One> => ({
  entries: all.slice(Number(offset), Number(offset) + Number(limit)),
  total: all.length,
  offset: Number(offset),
});
