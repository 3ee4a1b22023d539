import type { ProtectionRule, ProtectionRulesCalls } from '../../contract/endpoints/protectionRules.ts';
import type { Routes } from './feature.ts';

const FORTY_DAYS = 40 * 86_400_000;

export const stored = (now: number) => ({
  enrolled: true,
  realtime: true,
  threatsStopped: 3,
  since: new Date(now - FORTY_DAYS).toISOString(),
});

export const routes: Routes<ProtectionRulesCalls> = {
  'GET /widgets/protection-rules/categories': ({ store: { protectionRules } }) => ({
    enrolled: protectionRules.enrolled,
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
        enabled: protectionRules.realtime,
      },
    ],
  }),

  'GET /widgets/protection-rules/stats': ({ store: { protectionRules } }) => ({
    total: protectionRules.threatsStopped,
    since: protectionRules.since,
    categories: [],
  }),
};

const rule = (id: string, name: string, description: string, group?: string): ProtectionRule => ({
  id,
  name,
  description,
  enabled: true,
  available: true,
  blocking: true,
  ...(group && { group }),
});
