import type { Page, PageQuery } from '../../contract/endpoints/protectionService.ts';

/** Many entries with little state: each one is generated from its number, and only deleted ones are stored. */
export interface Crowd {
  count: number;
  gone: number[];
}

export const crowdOf = (count: number): Crowd => ({ count, gone: [] });

/** Generates the remaining entries in order. */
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
