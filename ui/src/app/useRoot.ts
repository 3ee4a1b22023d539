/** The one way from a component of the main window to what the client knows and does. */
import { createContext, use } from 'react';
import type { Root } from './root/root.ts';

export const RootContext = createContext<Root | null>(null);

/** `useStore(root.network, …)` reads, `root.network.toggleConnection()` acts. */
export function useRoot(): Root {
  const root = use(RootContext);
  if (!root) throw new Error('Only components of the main window have a root.');
  return root;
}
