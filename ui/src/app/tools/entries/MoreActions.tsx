import { useState } from 'react';
import { MoreIcon } from '../../kit/icons.ts';
import { ActionsMenu, type MenuAction } from '../../kit/popover/ActionsMenu.tsx';
import { TkHeaderButton } from '../../kit/tool/Buttons.tsx';

/** A button in the header of a tool that opens a menu with further actions. */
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
