import { describe, expect, test } from 'vitest';
import { parseIpv4Forms } from './ipv4.ts';
import { parsePublicSuffixList } from './publicSuffixList.ts';
import { decodePunycodeLabel, encodePunycodeLabel } from './punycode.ts';
import { percentDecodeStrict } from './text.ts';

describe('international labels', () => {
  // The examples of RFC 3492, section 7.1, that are possible in a host name.
  test.each([
    ['xn--egbpdaj6bu4bxfgehfvwxn', 'ليهمابتكلموشعربي؟'],
    ['xn--ihqwcrb4cv8a8dqg056pqjye', '他们为什么不说中文'],
    ['xn--proprostnemluvesky-uyb24dma41a', 'pročprostěnemluvíčesky'],
    ['xn--4dbcagdahymbxekheh6e0a7fei0b', 'למההםפשוטלאמדבריםעברית'],
    ['xn--b1abfaaepdrnnbgefbadotcwatmq2g4l', 'почемужеонинеговорятпорусски'],
    ['xn--3b-ww4c5e180e575a65lsy2b', '3年b組金八先生'],
    ['xn--2-u9tlzr9756bt3uc0v', 'ひとつ屋根の下2'],
    ['xn--d9juau41awczczp', 'そのスピードで'],
  ])('%s is %s', (ascii, text) => {
    expect(decodePunycodeLabel(ascii)).toBe(text);
    expect(encodePunycodeLabel(text)).toBe(ascii);
  });

  test('other labels stay unchanged, and invalid ones are rejected', () => {
    expect(decodePunycodeLabel('PlainLabel')).toBe('PlainLabel');
    expect(encodePunycodeLabel('PlainLabel')).toBe('PlainLabel');
    expect(decodePunycodeLabel('XN--MNCHEN-3YA')).toBe('münchen');
    expect(decodePunycodeLabel('xn--')).toBe('');
    // An invalid letter, an invalid digit, a missing end, a code point that does not exist, and half a character.
    for (const broken of ['xn--é-abc', 'xn--abc-é', 'xn--mnchen-3y', 'xn--99999999', 'xn--a-rc4g']) {
      expect(decodePunycodeLabel(broken)).toBeNull();
    }
  });
});

test('the longest matching rule determines the registered part of a name', () => {
  const list = parsePublicSuffixList(`
    // comment
    com
    jp
    *.kawasaki.jp
    !city.kawasaki.jp
    // ===BEGIN PRIVATE DOMAINS===
    pages.com  and a note
    *.cloud.com
  `);
  const match = (name: string) => list.match(name.split('.'));
  expect(match('shop.example.com')).toEqual({ owner: 'example.com', suffix: 'com', isPrivate: false });
  expect(match('com')).toEqual({ owner: null, suffix: 'com', isPrivate: false });
  expect(match('a.b.anything')).toEqual({ owner: 'b.anything', suffix: 'anything', isPrivate: false });
  expect(match('x.me.pages.com')).toEqual({ owner: 'me.pages.com', suffix: 'pages.com', isPrivate: true });
  expect(match('a.b.eu.cloud.com')).toEqual({ owner: 'b.eu.cloud.com', suffix: 'eu.cloud.com', isPrivate: true });
  expect(match('a.b.c.kawasaki.jp')?.owner).toBe('b.c.kawasaki.jp');
  expect(match('www.city.kawasaki.jp')).toEqual({ owner: 'city.kawasaki.jp', suffix: 'kawasaki.jp', isPrivate: false });
  expect(match('a..com')).toBeNull();
  expect(['com', 'pages.com', 'kawasaki.jp', 'org'].map(list.isTopLevelDomain)).toEqual([true, false, false, false]);
});

test.each([
  ['127.0.0.1', '127.0.0.1', false],
  ['0x7f.1', '127.0.0.1', true],
  ['127.1', '127.0.0.1', true],
  ['2130706433', '127.0.0.1', true],
  ['017700000001', '127.0.0.1', true],
  ['1.2.772', '1.2.3.4', true],
])('the host %s is the address %s', (host, address, disguised) => {
  expect(parseIpv4Forms(host.split('.'))).toEqual({ octets: address.split('.').map(Number), disguised });
});

test.each(['256.1.1.1', '1.2.3.256', '4294967296', '1.2.3.4.5', '1..2', '08.1.1.1', '0x.1', '-1', '1.2.3.x'])(
  'the host %s is no address',
  (host) => expect(parseIpv4Forms(host.split('.'))).toBeNull(),
);

test.each([
  ['%41', 'A'],
  ['%C3%A9', 'é'],
  ['plain é', 'plain é'],
  ['%FF', null],
  ['%C3', null],
  ['%G1', null],
  ['100%', null],
])('%s decodes to %s', (text, decoded) => expect(percentDecodeStrict(text)).toBe(decoded));
