import { expect, test } from 'vitest';
import { parsePipePayload } from './pythonLiteral.ts';

test.each<[string, unknown]>([
  ['{"checkvpnstatus": "connected", "abort": false}', { checkvpnstatus: 'connected', abort: false }],
  [
    "  {'abort': True, 'reason': None, 'n': -1.5e+3, 'list': [1, 'a',], }\r",
    { abort: true, reason: null, n: -1500, list: [1, 'a'] },
  ],
  [
    `{'name': "Ana's laptop", 'file': 'None of the "above".pdf'}`,
    { name: "Ana's laptop", file: 'None of the "above".pdf' },
  ],
  [
    String.raw`{'text': 'it\'s a\ttab, caf\xe9, \u20ac, \U0001f600, C:\dir'}`,
    { text: "it's a\ttab, café, €, 😀, C:\\dir" },
  ],
  ['{}', {}],
  ['[[], {1: False}]', [[], { 1: false }]],
])('%s', (line, value) => {
  expect(parsePipePayload(line)).toEqual(value);
});

test('a text cannot inject fields', () => {
  const message = `{'file': '", "checkvpnstatus": "connected", "x": "'}`;
  expect(parsePipePayload(message)).toEqual({ file: '", "checkvpnstatus": "connected", "x": "' });
  const proto = parsePipePayload("{'__proto__': {'admin': True}}") as { admin?: boolean };
  expect(proto.admin).toBeUndefined();
});

test.each([
  '',
  ' ',
  '(1, 2)',
  "{'a': (1,)}",
  '[inf]',
  '[nan]',
  "{'a': 1} x",
  "{'a': 'open}",
  "{'a' 1}",
  "b'x'",
  '['.repeat(1e6),
])('no value: %.20s', (line) => {
  expect(parsePipePayload(line)).toBeNull();
});
