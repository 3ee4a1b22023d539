import type { Call, World } from './world.ts';

export function protectionRules({ store: { protection } }: World) {
  return {
    enrolled: protection.enrolled,
    kernelActive: true,
    blockingActive: true,
    customCount: 0,
    groups: ['Malware', 'Network'],
    categories: [
      rule('ransomware', 'Ransomware', 'Stops programs that encrypt your files.', 'Malware'),
      rule('miners', 'Crypto miners', 'Stops programs that use this computer to mine.', 'Malware'),
      rule('remote-shells', 'Remote shells', 'Reports programs that let others in.', 'Network'),
    ],
    features: [
      {
        ...rule('realtime-protection', 'Real-time protection', 'Checks programs as they open.'),
        enabled: protection.realtime,
      },
    ],
  };
}

const rule = (id: string, name: string, description: string, group?: string) => ({
  id,
  name,
  description,
  enabled: true,
  available: true,
  blocking: true,
  ...(group && { group }),
});

export const protectionStats = ({ store: { protection } }: World) => ({
  total: protection.threatsStopped,
  since: protection.since,
  categories: [],
});

export const scanStatus = ({ store: { lastScan } }: World) => ({ state: 'idle', mode: 'quick', ...lastScan });

export const readSecurityReport = ({ store: { posture } }: World) => ({ ok: true, ...posture });

export function saveSecurityReport({ store }: World, { json }: Call) {
  store.posture = { report: json.report, history: json.history };
  return { ok: true };
}
