import { startTransition, useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ToolId } from '../../../../contract/index.ts';
import { mayHaveAccount } from '../accounts/accountList.ts';
import { ViewStack } from '../kit/ViewStack.tsx';
import { useStore } from '../store.ts';
import { useRoot } from '../useRoot.ts';
import { ToolScreen } from './ToolScreen.tsx';
import { ToolsHub } from './ToolsHub.tsx';
import { toolGateFor } from './toolGate.ts';
import { type ToolAccess, toolLockReason } from './toolLocks.ts';
import { findTool, type ToolRegistryEntry, toolDisplayName } from './toolRegistry.ts';
import { useZivraAccess } from './zivra/useZivraAccess.ts';
import './tools.css';

/** The overview of all tools, or the open tool. */
export default function ToolsPage() {
  const { accounts, network, requestedToolId, selectPage, openAccounts, connectVpn } = useRoot();
  const { t } = useTranslation();
  const zivra = useZivraAccess();
  const [openTool, setOpenTool] = useState<ToolRegistryEntry | null>(null);

  const access: ToolAccess = {
    hasAccount: useStore(accounts, mayHaveAccount),
    connection: useStore(network, ({ statusTone }) => statusTone),
    zivraEnabled: zivra.enabled,
    zivraStatus: zivra.status,
  };
  const nameOf = (tool: ToolRegistryEntry) => {
    const version = tool.id === 'zivra' && !toolLockReason(tool, access) && zivra.zivraVersion;
    return [toolDisplayName(t, tool), version].filter(Boolean).join(' ');
  };
  const open = (toolId: string) => {
    const tool = findTool(toolId);
    if (tool?.opensPage && !toolLockReason(tool, access)) selectPage(tool.opensPage);
    // The overview stays visible until the tool's code has been loaded.
    else if (tool) startTransition(() => setOpenTool(tool));
  };

  const requested = useStore(requestedToolId);
  const openRequested = useEffectEvent((toolId: ToolId) => {
    open(toolId);
    requestedToolId.setState(null);
  });
  useEffect(() => {
    if (requested) openRequested(requested);
  }, [requested]);

  const actions = { onAddAccount: openAccounts, onConnect: connectVpn };
  const screen = openTool && (
    <ToolScreen
      key={openTool.id}
      tool={openTool}
      name={nameOf(openTool)}
      gate={toolGateFor(t, openTool, access, actions)}
      onBack={() => setOpenTool(null)}
      onOpenPage={selectPage}
      onOpenTool={open}
    />
  );
  return (
    <ViewStack top={screen}>
      <ToolsHub access={access} zivraBlocked={zivra.blocked} nameOf={nameOf} onOpen={open} />
    </ViewStack>
  );
}
