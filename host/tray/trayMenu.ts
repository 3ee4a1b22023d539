import type { TrayAction, TrayModel } from '../../contract/index.ts';
import type { MenuEntry } from '../../platform/types.ts';

/** What the entries of the menu do, and their icons. */
export interface TrayMenuActions {
  open(): void;
  /** Sends an action to the main window's page, and brings the window forward if the result is shown there. */
  send(action: TrayAction, options?: { showWindow: boolean }): void;
  disconnect(): void;
  quit(): void;
  icon(name: string): string | undefined;
}

/** The tray's menu with the texts from the main window's page, or a short English one until these are known. */
export function buildTrayMenuTemplate(model: TrayModel | null, actions: TrayMenuActions): MenuEntry[] {
  const { icon, open, quit } = actions;
  const groups = model
    ? [
        [{ label: model.labels.open, icon: icon('logo'), click: open }],
        ...trayModelGroups(model, actions),
        [{ label: model.labels.quit, icon: icon('quit'), click: quit }],
      ]
    : [
        [{ label: 'Open Orvex Client', click: open }],
        [{ label: 'Disconnect VPN', click: actions.disconnect }],
        [{ label: 'Quit', click: quit }],
      ];
  return groups
    .filter((group) => group.length > 0)
    .flatMap((group, at): MenuEntry[] => (at > 0 ? [{ type: 'separator' }, ...group] : group));
}

function trayModelGroups({ connection, tools, security, labels }: TrayModel, actions: TrayMenuActions): MenuEntry[][] {
  const { icon, send } = actions;
  const inWindow = { showWindow: true };

  const network: MenuEntry[] = [];
  if (connection.line) network.push({ label: connection.line, icon: icon(`dot-${connection.tone}`), enabled: false });
  if (connection.action) {
    const { kind, label, enabled = true } = connection.action;
    const click = () =>
      kind === 'account' ? send({ type: 'open-accounts' }, inWindow) : send({ type: 'toggle-connection' });
    network.push({ label, icon: icon(kind), enabled, click });
  }

  const submenu = tools.map(({ id, name }) => ({
    label: name,
    icon: icon(`tool-${id}`),
    click: () => send({ type: 'open-tool', id }, inWindow),
  }));
  const toolMenu = submenu.length > 0 ? [{ label: labels.tools, icon: icon('tools'), submenu }] : [];

  const check: MenuEntry[] = [];
  if (security?.line) check.push({ label: security.line, icon: icon(`security-${security.tone}`), enabled: false });
  if (security?.runLabel) {
    const { runLabel, running } = security;
    const click = () => send({ type: running ? 'show-security' : 'run-security' }, inWindow);
    check.push({ label: runLabel, icon: icon(running ? 'running' : 'run'), click });
  }
  return [network, toolMenu, check];
}
