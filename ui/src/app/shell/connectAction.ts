import type { BootstrapSelection } from '../vpn/startupSelection.ts';

/** Whether the selected profile, or the identity where the profile lacks it, says who connects. */
export function isSelectionComplete({ selectedProfile, selectedIdentity }: BootstrapSelection): boolean {
  const fields = ['email', 'companyid', 'licenseid'] as const;
  return fields.every((field) => selectedProfile?.[field] || selectedIdentity?.[field]);
}
