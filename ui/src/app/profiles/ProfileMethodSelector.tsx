import { type RefObject, useRef, useState } from 'react';
import { useEscapeKey } from '../kit/dialog/keys.ts';
import { CheckIcon, ChevronDownIcon } from '../kit/icons.ts';
import { stepFocus } from '../kit/popover/stepFocus.ts';
import { useDismiss } from '../kit/popover/useDismiss.ts';
import type { AddProfileMethod, AddProfileMethodKey } from './addProfileMethods.ts';
import '../kit/popover/popover.css';

interface ProfileMethodSelectorProps {
  methods: readonly AddProfileMethod[];
  selected: AddProfileMethod;
  onSelect: (method: AddProfileMethodKey) => void;
}

/** The way that is taken; pressed, it shows the others. */
export function ProfileMethodSelector({ methods, selected, onSelect }: ProfileMethodSelectorProps) {
  const [isOpen, setOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  const close = () => {
    setOpen(false);
    trigger.current?.focus();
  };
  return (
    <div className="profiles-method">
      <button
        ref={trigger}
        type="button"
        className="profiles-method__trigger"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <selected.Icon size={18} />
        {selected.label}
        <ChevronDownIcon className="profiles-method__chevron" size={16} />
      </button>
      {isOpen && (
        <MethodMenu
          {...{ methods, selected, trigger, close }}
          onSelect={(method) => {
            close();
            onSelect(method);
          }}
        />
      )}
    </div>
  );
}

interface MethodMenuProps extends ProfileMethodSelectorProps {
  trigger: RefObject<HTMLButtonElement | null>;
  close: () => void;
}

function MethodMenu({ methods, selected, onSelect, trigger, close }: MethodMenuProps) {
  const menu = useRef<HTMLDivElement>(null);
  useEscapeKey(close);
  useDismiss(menu, trigger, close);
  return (
    <div
      ref={menu}
      className="popover profiles-method__menu"
      role="menu"
      tabIndex={-1}
      aria-label="Method"
      onKeyDown={(event) => stepFocus(event, menu.current)}
    >
      {methods.map(({ id, label, Icon }) => (
        <button
          key={id}
          type="button"
          role="menuitemradio"
          aria-checked={id === selected.id}
          // biome-ignore lint/a11y/noAutofocus: the arrow keys go on from here
          autoFocus={id === selected.id}
          className="actions-menu__item"
          onClick={() => onSelect(id)}
        >
          <Icon size={16} />
          {label}
          {id === selected.id && <CheckIcon className="profiles-method__mark" size={15} />}
        </button>
      ))}
    </div>
  );
}
