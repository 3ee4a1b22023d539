/** Gives the components of the main window access to its state and functions. */
import { createContext, use } from 'react';
import type { Root } from './root/root.ts';

export const RootContext = createContext<Root | null>(null);

/** Examples: `useStore(root.network, …)`, `root.network.toggleConnection()`. */
export function useRoot(): Root {
  const root = use(RootContext);
  if (!root) throw new Error('Only components of the main window have a root.');
  return root;
}
