import { useState } from 'react';
import { ChevronDownIcon } from '../kit/icons.ts';
import { ActionsMenu } from '../kit/popover/ActionsMenu.tsx';
import type { AddProfileMethod, AddProfileMethodKey } from './addProfileMethods.ts';

interface ProfileMethodSelectorProps {
  methods: readonly AddProfileMethod[];
  selected: AddProfileMethod;
  onSelect: (method: AddProfileMethodKey) => void;
}

/** The way that is taken; pressed, it shows the others. */
export function ProfileMethodSelector({ methods, selected, onSelect }: ProfileMethodSelectorProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  return (
    <>
      <button
        type="button"
        className="profiles-method"
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        onClick={({ currentTarget }) => setAnchor(anchor ? null : currentTarget)}
      >
        <selected.Icon size={18} />
        {selected.label}
        <ChevronDownIcon className="profiles-method__chevron" size={16} />
      </button>
      {anchor && (
        <ActionsMenu
          anchor={anchor}
          label="Method"
          actions={methods.map(({ id, label, Icon }) => ({
            id,
            label,
            Icon,
            checked: id === selected.id,
            run: () => onSelect(id),
          }))}
          onClose={() => setAnchor(null)}
        />
      )}
    </>
  );
}
