import { createContext, type ReactNode } from 'react';
import type { IconComponent } from '../icons.ts';

/** What a tool screen shows over the tool while it cannot be used. */
export interface ToolGate {
  kind?: 'account' | 'policy' | 'network';
  tone?: 'accent' | 'amber';
  Icon?: IconComponent;
  title: string;
  body?: string;
  action?: { label: string; onClick: () => void; disabled?: boolean } | null;
}

export interface ToolContextValue {
  /** Inside the tools page, or alone in a window of its own. */
  placement: 'app' | 'window';
  tool: { id: string; name: string; summary: string; Icon?: IconComponent } | null;
  /** What the tool's header shows at its end for the window it stands in. */
  windowControls: ReactNode;
  gate: ToolGate | null;
}

/** Given by the page around a tool; the tool's frame and header read it. */
export const ToolContext = createContext<ToolContextValue>({
  placement: 'app',
  tool: null,
  windowControls: null,
  gate: null,
});
