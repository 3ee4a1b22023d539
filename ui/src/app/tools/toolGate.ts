import type { TFunction } from 'i18next';
import type { TextKey } from '../i18n.ts';
import { AccountsIcon, LockIcon, OfflineIcon } from '../kit/icons.ts';
import type { ToolGate } from '../kit/tool/ToolContext.ts';
import { type ToolAccess, toolLockReason, type ZivraLockReason } from './toolLocks.ts';
import { type ToolRegistryEntry, toolDisplayName } from './toolRegistry.ts';

const ZIVRA_GATE_TEXTS: Record<ZivraLockReason, { title: TextKey; body: TextKey }> = {
  policy: { title: 'tools.gate.zivraTitle', body: 'tools.gate.zivraBody' },
  checking: { title: 'tools.gate.zivraCheckingTitle', body: 'tools.gate.zivraCheckingBody' },
  unanswered: { title: 'tools.gate.zivraUnansweredTitle', body: 'tools.gate.zivraUnansweredBody' },
  notSetUp: { title: 'tools.gate.zivraNotSetUpTitle', body: 'tools.gate.zivraNotSetUpBody' },
};

/** The actions that a gate can offer. They depend on the window that shows the tool. */
interface GateActions {
  onAddAccount?: () => void;
  /** Only in the main window. Tool windows offer `onOpenNetwork` instead. */
  onConnect?: () => void;
  onOpenNetwork?: () => void;
}

/** The message that covers a tool while it is locked. */
export function toolGateFor(
  t: TFunction,
  tool: ToolRegistryEntry,
  access: ToolAccess,
  actions: GateActions,
): ToolGate | null {
  const reason = toolLockReason(tool, access);
  if (!reason) return null;
  if (reason === 'account') return accountGate(t, tool, actions);
  if (reason === 'connection') return networkGate(t, tool, access, actions);
  const { title, body } = ZIVRA_GATE_TEXTS[reason];
  return { kind: 'policy', tone: 'amber', Icon: LockIcon, title: t(title), body: t(body), action: null };
}

const ACCOUNT_BODIES: Partial<Record<string, TextKey>> = {
  zivra: 'tools.gate.accountBodyZivra',
  'file-transfer': 'tools.gate.accountBodyFileTransfer',
};

const accountGate = (t: TFunction, tool: ToolRegistryEntry, { onAddAccount }: GateActions): ToolGate => ({
  kind: 'account',
  tone: 'accent',
  Icon: AccountsIcon,
  title: t('tools.gate.accountTitle', { name: toolDisplayName(t, tool) }),
  body: t(ACCOUNT_BODIES[tool.id] ?? 'tools.gate.accountBody'),
  action: onAddAccount ? { label: t('tools.gate.addAccount'), onClick: onAddAccount } : null,
});

function networkGate(
  t: TFunction,
  tool: ToolRegistryEntry,
  { connection }: ToolAccess,
  { onConnect, onOpenNetwork }: GateActions,
): ToolGate {
  const isConnecting = connection === 'connecting';
  let action: ToolGate['action'] = null;
  if (onConnect) {
    const label = isConnecting ? t('tools.gate.connecting') : t('tools.gate.connect');
    action = { label, onClick: onConnect, disabled: isConnecting };
  } else if (onOpenNetwork) action = { label: t('tools.gate.openNetwork'), onClick: onOpenNetwork };

  const gate = { kind: 'network', tone: 'accent', Icon: OfflineIcon, action } as const;
  if (tool.id === 'rdp') return { ...gate, title: t('tools.gate.networkTitle'), body: t('tools.gate.networkBody') };
  const body =
    tool.id === 'file-transfer'
      ? t('tools.gate.vpnBodyFileTransfer')
      : t('tools.gate.vpnBody', { name: toolDisplayName(t, tool) });
  return { ...gate, title: t('tools.gate.vpnTitle'), body };
}
