import { useState } from 'react';
import { MoreIcon } from '../../kit/icons.ts';
import { ActionsMenu, type MenuAction } from '../../kit/popover/ActionsMenu.tsx';
import { TkHeaderButton } from '../../kit/tool/Buttons.tsx';

/** The button in a tool's header behind which its rarer actions are. */
export function MoreActions({ label, actions }: { label: string; actions: MenuAction[] }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  return (
    <>
      <TkHeaderButton
        variant="outline"
        icon={MoreIcon}
        label={label}
        onClick={({ currentTarget }) => setAnchor(anchor ? null : currentTarget)}
      />
      {anchor && <ActionsMenu anchor={anchor} label={label} actions={actions} onClose={() => setAnchor(null)} />}
    </>
  );
}
