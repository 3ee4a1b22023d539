import { createContext, type ReactNode } from 'react';
import type { ToolId } from '../../../../../contract/index.ts';
import type { PageKey } from '../../routes.ts';
import type { IconComponent } from '../icons.ts';

/** What a tool's screen is given; in a window of its own there is nowhere to go back to. */
export interface ToolScreenProps {
  widgetId: ToolId;
  onBack?: () => void;
  onOpenPage?: (page: PageKey) => void;
  onOpenTool?: (toolId: ToolId) => void;
}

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
  tool: { id: ToolId; name: string; summary: string; Icon?: IconComponent } | null;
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
