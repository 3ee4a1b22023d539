import { expect, test } from 'vitest';
import type { CertificateSummary, TlsReport } from '../../../../../contract/index.ts';
import { sampleCertificate } from '../../../testing/sampleNetwork.ts';
import { certificateFindings, certNameMatchesHost } from './certificateFindings.ts';

const HOUR_MS = 3_600_000;

function findingsOf(report: Partial<TlsReport>, leaf: Partial<CertificateSummary> = {}, hoursLeft = 60 * 24) {
  const now = 1_800_000_000_000;
  const certificate = {
    ...sampleCertificate,
    validation: 'unknown',
    notAfter: now + hoursLeft * HOUR_MS,
    ...leaf,
  } as const;
  const whole = { host: 'example.com', port: 443, trusted: true, problem: '', version: '', chain: [certificate] };
  return certificateFindings({ ...whole, ...report }, now).map(({ id, concern, args }) => ({ id, concern, ...args }));
}

test.each([
  [-1, [{ id: 'expired', concern: 'danger', count: 1 }]],
  [23, [{ id: 'expiresSoon', concern: 'warning', count: 0 }]],
  [7 * 24, [{ id: 'expiresSoon', concern: 'warning', count: 7 }]],
  [8 * 24, [{ id: 'expiresLater', concern: 'notice', count: 8 }]],
  [21 * 24, [{ id: 'expiresLater', concern: 'notice', count: 21 }]],
  [22 * 24, []],
])('%i hours before it expires', (hoursLeft, findings) => expect(findingsOf({}, {}, hoursLeft)).toEqual(findings));

test('an untrusted certificate is reported for one reason only', () => {
  const untrusted = { trusted: false, problem: 'CODE' };
  expect(findingsOf(untrusted, { selfSigned: true })).toEqual([{ id: 'selfSigned', concern: 'danger' }]);
  expect(findingsOf({ ...untrusted, host: 'a.b.example.com' })).toEqual([
    { id: 'mismatch', concern: 'danger', name: 'example.com', host: 'a.b.example.com' },
  ]);
  const unknown = [{ id: 'untrusted', concern: 'danger', problemNote: ' (CODE)' }];
  expect(findingsOf(untrusted)).toEqual(unknown);
  expect(findingsOf(untrusted, { names: [], notAfter: null })).toEqual(unknown);
  const address = { trusted: false, host: '192.0.2.1' };
  expect(findingsOf({ ...address, problem: 'CODE' })).toEqual(unknown);
  expect(findingsOf({ ...address, problem: 'ERR_TLS_CERT_ALTNAME_INVALID' })).toMatchObject([{ id: 'mismatch' }]);
  expect(findingsOf(untrusted, { selfSigned: true }, -48)).toEqual([{ id: 'expired', concern: 'danger', count: 2 }]);
});

test('weaknesses come before plain information', () => {
  const leaf = { key: 'RSA 1024', signature: 'ECDSA with SHA-1', validation: 'extended' } as const;
  const ids = (report: Partial<TlsReport>, certificate: Partial<CertificateSummary>) =>
    findingsOf(report, certificate).map(({ id }) => id);
  expect(ids({ version: 'TLS 1.1' }, leaf)).toEqual(['oldTls', 'shortKey', 'sha1', 'organisation']);
  expect(findingsOf({}, { validation: 'extended' })).toMatchObject([{ organisation: '—' }]);
  expect(ids({ version: 'TLS 1.3' }, { key: 'RSA 2048', validation: 'domain' })).toEqual(['domainOnly', 'tls13']);
});

test.each([
  ['Example.com', 'example.com', true],
  ['*.example.com', 'www.example.com', true],
  ['*.example.com', 'example.com', false],
  ['*.example.com', 'a.b.example.com', false],
  ['*.com', 'localhost', false],
])('%s for %s: %s', (name, host, matches) => expect(certNameMatchesHost(name, host)).toBe(matches));
