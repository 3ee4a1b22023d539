/** The findings about a site's certificate. */
import type { CertificateSummary, TlsReport } from '../../../../../contract/index.ts';
import type english from '../../../../locales/en.json';
import {
  BadgeIcon,
  CalendarIcon,
  ClockIcon,
  HashIcon,
  type IconComponent,
  KeyIcon,
  LockIcon,
  MaskIcon,
  ShieldOffIcon,
  TagIcon,
  UnlockIcon,
  UserIcon,
} from '../../kit/icons.ts';
import { type Concern, concernRank } from '../findings/findings.ts';

const DAY_MS = 86_400_000;

/** Its texts are in the catalogue under `tls.findings.<id>`. */
export interface CertificateFinding {
  id: keyof typeof english.tls.findings;
  concern: Concern;
  Icon: IconComponent;
  args: Record<string, string | number>;
}

/** The number of full days until the certificate expires, which is negative afterwards. */
export const daysLeft = ({ notAfter }: CertificateSummary, now: number): number | null =>
  notAfter === null ? null : Math.floor((notAfter - now) / DAY_MS);

/** The most serious findings come first. */
export function certificateFindings(report: TlsReport, now: number): CertificateFinding[] {
  const [leaf] = report.chain;
  if (!leaf) return [];
  const findings = [
    trustFinding(report, leaf, now),
    expiryFinding(leaf, now),
    ...weaknesses(report, leaf),
    ownerFinding(leaf),
    versionFinding(report),
  ];
  return findings
    .filter((finding) => finding !== null)
    .toSorted((one, other) => concernRank(other.concern) - concernRank(one.concern));
}

const finding = (
  id: CertificateFinding['id'],
  concern: Concern,
  Icon: IconComponent,
  args: CertificateFinding['args'] = {},
): CertificateFinding => ({ id, concern, Icon, args });

/** An expired certificate already has a finding, so no other reason is given. */
function trustFinding({ trusted, host, problem }: TlsReport, leaf: CertificateSummary, now: number) {
  if (trusted || (daysLeft(leaf, now) ?? 0) < 0) return null;
  if (leaf.selfSigned) return finding('selfSigned', 'danger', UserIcon);
  const { names, displayName } = leaf;
  // The certificate may also cover addresses, which are not among the names.
  const isCovered = /^[\d.]+$/.test(host)
    ? problem !== 'ERR_TLS_CERT_ALTNAME_INVALID'
    : names.some((name) => certNameMatchesHost(name, host));
  if (names.length > 0 && !isCovered) {
    return finding('mismatch', 'danger', MaskIcon, { name: names[0] || displayName, host });
  }
  return finding('untrusted', 'danger', ShieldOffIcon, { problemNote: problem && ` (${problem})` });
}

function expiryFinding(leaf: CertificateSummary, now: number) {
  const count = daysLeft(leaf, now);
  if (count === null || count > 21) return null;
  if (count < 0) return finding('expired', 'danger', CalendarIcon, { count: -count });
  return count > 7
    ? finding('expiresLater', 'notice', ClockIcon, { count })
    : finding('expiresSoon', 'warning', ClockIcon, { count });
}

function weaknesses({ version }: TlsReport, { key, signature }: CertificateSummary) {
  const bits = /^RSA (\d+)$/.exec(key)?.[1];
  return [
    /^TLS 1\.[01]$/.test(version) ? finding('oldTls', 'warning', UnlockIcon, { version }) : null,
    bits && Number(bits) < 2048 ? finding('shortKey', 'warning', KeyIcon) : null,
    signature.includes('SHA-1') ? finding('sha1', 'warning', HashIcon) : null,
  ];
}

function ownerFinding({ validation, subjectOrganisation }: CertificateSummary) {
  if (validation === 'unknown') return null;
  if (validation === 'domain') return finding('domainOnly', 'info', TagIcon);
  return finding('organisation', 'reassuring', BadgeIcon, { organisation: subjectOrganisation || '—' });
}

function versionFinding({ version }: TlsReport) {
  if (version === 'TLS 1.3') return finding('tls13', 'info', LockIcon, { version });
  return version === 'TLS 1.2' ? finding('tls12', 'info', LockIcon, { version }) : null;
}

/** A star matches exactly one label. */
export function certNameMatchesHost(certName: string, host: string): boolean {
  const name = certName.toLowerCase();
  return name === host || (name.startsWith('*.') && host.slice(host.indexOf('.')) === name.slice(1));
}
