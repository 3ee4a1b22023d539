import type { ComponentProps, ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { CloseIcon, type IconComponent } from '../../kit/icons.ts';
import { TkIconButton } from '../../kit/tool/Buttons.tsx';
import './findings.css';

interface SiteFieldProps extends Omit<ComponentProps<'input'>, 'onSubmit'> {
  /** The field's name, and what it says while it is empty. */
  label: string;
  Icon: IconComponent;
  /** Empties the field, and all that it led to; absent while there is nothing to clear. */
  onClear?: (() => void) | undefined;
  onSubmit: () => void;
  /** The buttons below the field; one of type `submit` does the same as Enter. */
  children: ReactNode;
}

/** Where a tool is told which site to look at. */
export function SiteField({ label, Icon, onClear, onSubmit, children, ...input }: SiteFieldProps) {
  const { t } = useTranslation();
  return (
    <form
      className="links-input"
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
    >
      <div className="tk-search links-input__field">
        <Icon />
        <input
          type="text"
          // Addresses run from the left in any language; what the empty field says does not.
          dir={input.value ? 'auto' : undefined}
          placeholder={label}
          aria-label={label}
          spellCheck={false}
          autoComplete="off"
          autoCapitalize="off"
          {...input}
        />
        {onClear && <TkIconButton icon={CloseIcon} label={t('links.input.clear')} onClick={onClear} />}
      </div>
      <div className="links-input__actions">{children}</div>
    </form>
  );
}
