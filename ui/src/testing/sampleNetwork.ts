/** Sample results of the TLS Inspector and the network diagnostics, for pages without a host. */
import type { CertificateSummary, NetworkTestId, NetworkTestResult, TlsAnswer } from '../../../contract/index.ts';

export const sampleCertificate: CertificateSummary = {
  displayName: 'example.com',
  subjectOrganisation: '',
  issuerName: 'Example Issuing CA',
  issuerOrganisation: 'Example Trust',
  notAfter: Date.now() + 60 * 86_400_000,
  names: ['example.com', '*.example.com'],
  validation: 'domain',
  signature: 'ECDSA with SHA-256',
  key: 'ECDSA P-256',
  selfSigned: false,
  fingerprint: Array.from({ length: 32 }, (_, at) => (at * 7 + 16).toString(16).toUpperCase()).join(':'),
};

/** Names that begin with "gone." are not found, and those with "old." have an insecure TLS version. */
export function inspectSampleSite(site: string): TlsAnswer {
  if (site.startsWith('gone.')) return { ok: false, failure: 'notFound' };
  const version = site.startsWith('old.') ? 'TLS 1.0' : 'TLS 1.3';
  const root = { ...sampleCertificate, displayName: 'Example Root', selfSigned: true, fingerprint: '00' };
  return {
    ok: true,
    report: { host: site, port: 443, trusted: true, problem: '', version, chain: [sampleCertificate, root] },
  };
}

export const SAMPLE_CONNECTION: Record<NetworkTestId | 'serverInfo', NetworkTestResult> = {
  serverInfo: { status: 'info', host: 'corvane.example', site: 'example.com' },
  connection: { status: 'passed', link: 'wifi', family: 'both', vpn: false },
  lookups: { status: 'passed', ms: 12 },
  honestAnswers: { status: 'passed' },
  roundTrip: { status: 'notice', ms: 140, steady: true },
  secureConnections: { status: 'passed', version: 'TLS 1.3', site: 'example.com' },
  plainTraffic: { status: 'warning', redirectedTo: 'portal.example' },
  proxy: { status: 'passed' },
  server: { status: 'passed', host: 'corvane.example', ms: 38 },
};
