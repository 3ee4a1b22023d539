export interface ZivraCalls {
  /** Asks the company's server for the assistant's policy, which is then pushed. */
  zivra_policy_refresh: () => void;
  /** Runs an action that the assistant proposed and the user confirmed. */
  zivra_run_capability: (sent: { capability: string; args: Record<string, unknown> }) => void;
}
