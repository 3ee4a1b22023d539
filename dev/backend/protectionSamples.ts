/** Sample data of the simulated protection: files, findings and events by number, and the rules. */
import type { PcScanFinding, PcScanFindingAction } from '../../contract/endpoints/pcScan.ts';
import type {
  ProtectionEvent,
  ProtectionRule,
  QuarantineItem,
  TrustedFile,
} from '../../contract/endpoints/protectionRules.ts';

const FOLDERS = ['Downloads', 'Documents/Invoices', 'Desktop', 'Pictures/2024', 'Downloads/archive', 'Music'];
const FILES = ['quarterly-report.xlsx', 'holiday.jpg', 'setup.run', 'notes.txt', 'IMG_0412.jpg', 'offer.pdf'];

const pick = <One>(all: readonly One[], number: number): One => all[number % all.length] as One;

/** The file that a scan checks at this position. */
export const fileNumber = (number: number): string =>
  `/home/ana/${pick(FOLDERS, Math.floor(number / 4000))}/${pick(FILES, Math.floor(number / 700))}`;

interface SampleFinding extends Omit<PcScanFinding, 'id'> {
  /** The actions that fail, with their error codes. */
  refuses?: Partial<Record<PcScanFindingAction, string>>;
}

const FINDINGS: SampleFinding[] = [
  {
    path: '/home/ana/Downloads/invoice-2291.pdf.run',
    verdict: 'MALICIOUS',
    reason: 'A program that pretends to be a document',
    source: 'file',
  },
  {
    path: '/home/ana/Downloads/archive/codec-pack/install.sh',
    verdict: 'SUSPICIOUS',
    reason: 'A script that hides what it does',
    source: 'file',
  },
  {
    path: '/usr/bin/python3.13',
    verdict: 'SUSPICIOUS',
    reason: 'Its memory holds code that came over the network',
    source: 'proc',
    refuses: { quarantine: 'not_a_file', trust: 'not_a_file' },
  },
  {
    path: '/tmp/.cache-7f3a/kworker',
    verdict: 'MALICIOUS',
    reason: 'A known crypto miner',
    source: 'file',
    refuses: { quarantine: 'quarantine_failed' },
  },
  {
    path: '/home/ana/Documents/Invoices/2024/From the old computer/backup-before-the-move-to-the-new-office.iso',
    verdict: 'SUSPICIOUS',
    reason: 'Holds a program that starts by itself',
    source: 'file',
    refuses: { trust: 'file_too_large' },
  },
];

export function findingNumber(number: number): SampleFinding {
  const sample = pick(FINDINGS, number);
  const round = Math.floor(number / FINDINGS.length);
  return round ? { ...sample, path: `${sample.path}.${round}` } : sample;
}

const EVENTS: Omit<ProtectionEvent, 'timestamp'>[] = [
  { severity: 'HIGH', desc: 'A download was moved to quarantine', detail: 'invoice-2291.pdf.run', engine: 'New file' },
  {
    severity: 'CRITICAL',
    desc: 'A program that encrypted files was stopped',
    detail: '/tmp/.x/locker wrote to 14 files in Documents within 2 seconds.',
    engine: 'Behaviour',
  },
  { severity: 'MEDIUM', desc: 'A script asked for more rights than it needs', repeat: 3, engine: 'Rules' },
  { severity: 'LOW', desc: 'A browser extension read the clipboard', repeat: 12, engine: 'Rules' },
];

/** Number 0 is the newest event. */
export const eventNumber =
  (newest: string) =>
  (number: number): ProtectionEvent => ({
    ...pick(EVENTS, number),
    timestamp: new Date(Date.parse(newest) - number * 7 * 3_600_000).toISOString(),
  });

export const quarantinedNumber =
  (newest: string) =>
  (number: number): QuarantineItem => ({
    id: `q-${number}`,
    path: findingNumber(number * FINDINGS.length).path,
    reason: 'A program that pretends to be a document',
    time: new Date(Date.parse(newest) - number * 3_600_000).toISOString(),
  });

export const trustedNumber =
  (newest: string) =>
  (number: number): TrustedFile => ({
    sha256: number.toString(16).padStart(64, '5e'),
    path: `/home/ana/Projects/build/tool-${number + 1}`,
    addedAt: new Date(Date.parse(newest) - number * 3_600_000).toISOString(),
  });

export const GROUPS = ['Malware', 'Suspicious behaviour', 'Network'];

type Rule = Omit<ProtectionRule, 'enabled' | 'available' | 'blocking'> & { available?: false; blocking?: true };

export const CATEGORIES: Rule[] = [
  {
    id: 'ransomware',
    name: 'Ransomware',
    description: 'Stops programs that encrypt your files.',
    group: 'Malware',
    example: 'A program that opens hundreds of documents and writes them back unreadable.',
    blocking: true,
  },
  {
    id: 'miners',
    name: 'Crypto miners',
    description: 'Stops programs that use this computer to mine.',
    group: 'Malware',
    blocking: true,
  },
  {
    id: 'document-droppers',
    name: 'Dangerous documents',
    description: 'Reports documents that bring programs with them.',
    group: 'Malware',
    example: 'A spreadsheet whose macro downloads a program.',
  },
  {
    id: 'password-stealers',
    name: 'Password stealers',
    description: 'Reports programs that read the passwords of your browsers.',
    group: 'Suspicious behaviour',
    caution: 'Some backup programs read the same files.',
  },
  {
    id: 'hidden-scripts',
    name: 'Hidden scripts',
    description: 'Reports scripts that hide what they do.',
    group: 'Suspicious behaviour',
    caution: 'Installers of older programs may be reported too.',
  },
  {
    id: 'remote-shells',
    name: 'Remote shells',
    description: 'Reports programs that let others in.',
    group: 'Network',
    example: 'A program that connects out and waits for commands.',
    blocking: true,
  },
  {
    id: 'driver-abuse',
    name: 'Vulnerable drivers',
    description: 'Stops drivers with known flaws.',
    group: 'Network',
    available: false,
  },
  {
    id: 'drive-programs',
    name: 'Programs on USB drives',
    description: 'Reports programs that start from a drive that was just plugged in.',
  },
];

export const FEATURES: Rule[] = [
  { id: 'realtime-protection', name: 'Real-time protection', description: 'Checks files and programs as they arrive.' },
  { id: 'memory-scan', name: 'Running programs', description: 'Looks into the memory of running programs.' },
  {
    id: 'boot-scan',
    name: 'Check at start-up',
    description: 'Looks through the system before anybody signs in.',
    available: false,
  },
  { id: 'cloud-lookup', name: 'Threat list', description: 'Compares files with the list of your organisation.' },
];
