import { Activity, startTransition, useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { PageKey } from '../routes.ts';
import type { NetworkRuntime } from '../vpn/runtimeRecord.ts';
import { ToolScreen } from './ToolScreen.tsx';
import { ToolsHub } from './ToolsHub.tsx';
import { toolGateFor } from './toolGate.ts';
import { type ToolAccess, toolLockReason } from './toolLocks.ts';
import { findTool, type ToolRegistryEntry, toolDisplayName } from './toolRegistry.ts';
import { useZivraAccess } from './zivra/useZivraAccess.ts';
import './tools.css';

interface ToolsPageProps {
  networkRuntime: Pick<NetworkRuntime, 'statusTone'>;
  hasAccount: boolean;
  /** A tool that another part of the client wants opened; empty for none. */
  requestedToolId: string;
  onToolRequestHandled: () => void;
  onSelectPage: (page: PageKey) => void;
  onOpenAccounts: () => void;
  onConnect: () => void;
}

/** The tools of this computer, or the one that is open. */
export function ToolsPage(props: ToolsPageProps) {
  const { networkRuntime, hasAccount, requestedToolId, onToolRequestHandled, onSelectPage } = props;
  const { t } = useTranslation();
  const zivra = useZivraAccess();
  const [openTool, setOpenTool] = useState<ToolRegistryEntry | null>(null);

  const access: ToolAccess = {
    hasAccount,
    connection: networkRuntime.statusTone,
    zivraEnabled: zivra.enabled,
    zivraStatus: zivra.status,
  };
  const nameOf = (tool: ToolRegistryEntry) => {
    const version = tool.id === 'zivra' && !toolLockReason(tool, access) && zivra.zivraVersion;
    return [toolDisplayName(t, tool), version].filter(Boolean).join(' ');
  };
  const open = (toolId: string) => {
    const tool = findTool(toolId);
    if (tool?.opensPage && !toolLockReason(tool, access)) onSelectPage(tool.opensPage);
    // The list stands until the tool's code is there.
    else if (tool) startTransition(() => setOpenTool(tool));
  };

  const openRequested = useEffectEvent(() => {
    open(requestedToolId);
    onToolRequestHandled();
  });
  useEffect(() => {
    if (requestedToolId) openRequested();
  }, [requestedToolId]);

  const ways = { onAddAccount: props.onOpenAccounts, onConnect: props.onConnect };
  return (
    <>
      <Activity mode={openTool ? 'hidden' : 'visible'}>
        <ToolsHub access={access} zivraBlocked={zivra.blocked} nameOf={nameOf} onOpen={open} />
      </Activity>
      {openTool && (
        <ToolScreen
          key={openTool.id}
          tool={openTool}
          name={nameOf(openTool)}
          gate={toolGateFor(t, openTool, access, ways)}
          onBack={() => setOpenTool(null)}
          onOpenPage={onSelectPage}
          onOpenTool={open}
        />
      )}
    </>
  );
}
