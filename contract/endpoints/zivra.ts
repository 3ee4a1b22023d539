export interface ZivraCalls {
  /** Has the company's server asked for the assistant's policy, which then comes as a push. */
  zivra_policy_refresh: () => void;
  /** Does what the assistant proposed and the user confirmed. */
  zivra_run_capability: (sent: { capability: string; args: Record<string, unknown> }) => void;
}
