import { createContext, type ReactNode } from 'react';
import type { ToolId } from '../../../../../contract/index.ts';
import type { PageKey } from '../../routes.ts';
import type { IconComponent } from '../icons.ts';

/** The properties of a tool's screen. The functions are missing if the tool has a window of its own. */
export interface ToolScreenProps {
  widgetId: ToolId;
  onBack?: () => void;
  onOpenPage?: (page: PageKey) => void;
  onOpenTool?: (toolId: ToolId) => void;
}

/** Covers a tool while it cannot be used, and explains why. */
export interface ToolGate {
  kind?: 'account' | 'policy' | 'network';
  tone?: 'accent' | 'amber';
  Icon?: IconComponent;
  title: string;
  body?: string;
  action?: { label: string; onClick: () => void; disabled?: boolean } | null;
}

export interface ToolContextValue {
  /** On the tools page, or in a window of its own. */
  placement: 'app' | 'window';
  tool: { id: ToolId; name: string; summary: string; Icon?: IconComponent } | null;
  /** Buttons that control the window, shown at the end of the tool's header. */
  windowControls: ReactNode;
  gate: ToolGate | null;
}

/** Provided by the page around a tool, for the tool's frame and header. */
export const ToolContext = createContext<ToolContextValue>({
  placement: 'app',
  tool: null,
  windowControls: null,
  gate: null,
});
