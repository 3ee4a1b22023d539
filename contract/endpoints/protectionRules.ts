export interface ProtectionRule {
  id: string;
  name: string;
  description: string;
  enabled: boolean;
  available: boolean;
  blocking: boolean;
  group?: string;
}

export interface ProtectionRulesCalls {
  'GET /widgets/protection-rules/categories': () => {
    categories: ProtectionRule[];
    features: ProtectionRule[];
    groups: string[];
    /** There is an account for whose sake this computer is protected. */
    enrolled: boolean;
    kernelActive: boolean;
    blockingActive: boolean;
    customCount: number;
  };
  'GET /widgets/protection-rules/stats': () => { total: number; since: string; categories: unknown[] };
}
