import { expect, test } from 'vitest';
import { accountGateActive, gatePage, resolveAccountPresence } from './accountGate.ts';
import { readAppFeatures } from './features.ts';
import { KNOWN_PAGES, navPageFor, parseRoute } from './routes.ts';

test.each([
  ['', '#/boot', 'home'],
  ['#/boot?x', '#/boot', 'home'],
  ['#/accounts', '#/accounts', 'network'],
  ['#/accounts/', '#/boot', 'home'],
  ['#/auth/pending', '#/auth/pending', 'network'],
  ['#/app', '#/app', 'home'],
  ['#/app/', '#/app', 'home'],
  ['#/app/files', '#/app', 'files'],
  ['#/app/Settings', '#/app', 'home'],
  ['#/app/settings?x=1', '#/app', 'home'],
  ['#/apple', '#/boot', 'home'],
])('parses "%s" as route %s with page %s', (hash, route, page) => {
  expect(parseRoute(hash)).toEqual({ route, page });
});

test('pages outside the navigation bar highlight the item that they belong to', () => {
  expect(['files', 'profile', 'notifications', 'security'].map((page) => navPageFor(page, 'widgets'))).toEqual([
    'network',
    'network',
    'widgets',
    'security',
  ]);
  expect(navPageFor('notifications', 'files')).toBe('home');
});

test('the gate uses the most reliable information about the accounts', () => {
  const gate = (accountOnDisk: boolean | null, lastRead = { loaded: false, hasAccount: false }, readNow = false) =>
    accountGateActive({
      requiresAccount: true,
      ...resolveAccountPresence({ readNow, hasAccountNow: false, lastRead, accountOnDisk }),
    });
  expect(gate(null)).toBe(false);
  expect(gate(false)).toBe(true);
  expect(gate(true)).toBe(false);
  expect(gate(false, { loaded: true, hasAccount: true })).toBe(false);
  expect(gate(true, { loaded: true, hasAccount: true }, true)).toBe(true);
  expect(KNOWN_PAGES.filter((page) => gatePage(page, true) === page)).toEqual(['network', 'settings']);
});

test("only true and false from the host override the build's default", () => {
  expect(readAppFeatures({ requireAccount: null, accountOnDisk: false })).toEqual({
    requiresAccount: true,
    accountOnDisk: false,
  });
  expect(readAppFeatures({ requireAccount: false })).toEqual({ requiresAccount: false, accountOnDisk: null });
});
