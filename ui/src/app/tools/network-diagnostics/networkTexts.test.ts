import i18next from 'i18next';
import { beforeAll, expect, test } from 'vitest';
import type { NetworkTestId, NetworkTestResult } from '../../../../../contract/index.ts';
import { speakEnglish } from '../../../testing/english.ts';
import { networkTestDetail } from './networkTexts.ts';

beforeAll(speakEnglish);

const site = 'site.example';
test.each<[NetworkTestId, NetworkTestResult, string]>([
  [
    'connection',
    { status: 'passed', link: 'wifi', family: 'both', vpn: true },
    'Wi-Fi · IPv4 and IPv6 · through the Orvex VPN',
  ],
  ['connection', { status: 'failed', offline: true }, 'This PC has no internet connection right now.'],
  ['lookups', { status: 'failed', ms: 9 }, "Site names can't be looked up, so nothing can be reached by name."],
  ['lookups', { status: 'warning', ms: 900 }, 'Slow: answered in 900 ms.'],
  ['roundTrip', { status: 'passed', ms: 20, steady: false }, '20 ms, unsteady.'],
  ['roundTrip', { status: 'failed', site }, "site.example couldn't be reached."],
  [
    'secureConnections',
    { status: 'passed', version: 'TLS 1.3', site },
    'TLS 1.3 to site.example, with a certificate this PC trusts.',
  ],
  [
    'secureConnections',
    { status: 'failed', reached: false, site },
    "A secure connection to site.example couldn't be made.",
  ],
  ['plainTraffic', { status: 'info', untested: true }, "Couldn't be tested from here."],
  ['proxy', { status: 'info', unknown: true }, "The proxy settings couldn't be read."],
  ['proxy', { status: 'info' }, "Couldn't be tested from here."],
  ['server', { status: 'info', host: '' }, ''],
])('%s %j', (id, result, words) => expect(networkTestDetail(i18next.t, id, result)).toBe(words));

test.each<[NetworkTestId, NetworkTestResult, RegExp]>([
  ['secureConnections', { status: 'failed', reached: true, site }, /being intercepted/],
  ['plainTraffic', { status: 'warning', redirectedTo: 'portal.example' }, /sent Orvex to portal\.example instead/],
  ['plainTraffic', { status: 'warning', redirectedTo: '' }, /answered in the site's place/],
  ['proxy', { status: 'warning', server: 'proxy:1' }, /^A proxy is set: proxy:1\. Unless you/],
  ['server', { status: 'warning', host: 'corvane.example' }, /^corvane\.example didn't answer/],
])('%s %j warns', (id, result, words) => expect(networkTestDetail(i18next.t, id, result)).toMatch(words));
