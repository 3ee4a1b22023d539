/** The rows of the connection details, and the backend's labels for them. */
import { shownName } from '../../../../contract/index.ts';
import type { TextKey } from '../i18n.ts';
import { plainText } from '../plainText.ts';
import type { ConnectionDataRecord } from '../vpn/vpnRequests.ts';

interface DetailRow {
  /** A text, or a name that is the same in all languages. */
  label: TextKey | { fixed: string };
  /** The first label that has a value is used. */
  from: string[];
  separator?: true;
}

interface DetailGroup {
  id: 'network-info' | 'tunnel-security';
  title: TextKey;
  summary: TextKey;
  rows: DetailRow[];
}

export const CONNECTION_DETAIL_GROUPS: DetailGroup[] = [
  {
    id: 'network-info',
    title: 'shell.network.details.networkInfo',
    summary: 'shell.network.details.networkInfoSummary',
    rows: [
      { label: 'shell.network.details.connectionName', from: ['Connection Name'] },
      { label: 'shell.network.details.localIP', from: ['Local IP'] },
      { label: 'shell.network.details.publicIP', from: ['Server public IP', 'Public IP'] },
      { label: 'shell.network.details.dnsServer', from: ['DNS Servers', 'DNS Server'], separator: true },
      { label: 'shell.network.details.port', from: ['Port'] },
      { label: { fixed: 'TCP' }, from: ['NetBIOS over Tcpip', 'TCP'] },
    ],
  },
  {
    id: 'tunnel-security',
    title: 'shell.network.details.tunnelSecurity',
    summary: 'shell.network.details.tunnelSecuritySummary',
    rows: [
      { label: { fixed: 'TLS' }, from: ['TLS'] },
      { label: 'shell.network.details.quantumSafe', from: ['Quantum Safe'] },
      { label: 'shell.network.details.protocol', from: ['Protocol'], separator: true },
      { label: 'shell.network.details.encryption', from: ['Encryption Algorithm'] },
      { label: 'shell.network.details.integrity', from: ['Integrity Algorithm'] },
      { label: { fixed: 'KEM' }, from: ['KEM'] },
    ],
  },
];

export function pickDetailValue(data: ConnectionDataRecord | null, from: string[]): string {
  const values = from.map((label) => plainText(data?.[label]));
  return shownName(values.find((value) => value !== '') ?? 'N/A');
}

/** The values that can be translated. All others are names, numbers and addresses. */
export const DETAIL_WORDS: Record<string, TextKey> = {
  'N/A': 'shell.network.details.notAvailable',
  Unknown: 'common.unknown',
  None: 'common.none',
  True: 'shell.network.details.true',
  False: 'shell.network.details.false',
  'Not advertised': 'shell.network.details.notAdvertised',
};
