import { type ComponentProps, type ReactNode, type Ref, useId } from 'react';
import { useTranslation } from 'react-i18next';
import { CloseIcon, type IconComponent } from '../../kit/icons.ts';
import './findings.css';

interface SiteFieldProps extends Omit<ComponentProps<'input'>, 'onSubmit'> {
  /** The field's name, and what it says while it is empty. */
  label: string;
  Icon: IconComponent;
  /** Empties the field and all that it led to; absent while there is nothing to clear. */
  onClear?: (() => void) | undefined;
  onSubmit: () => void;
  ref?: Ref<HTMLInputElement>;
  /** The buttons below the field. */
  children: ReactNode;
}

/** Where a tool is told what to look at. */
export function SiteField({ label, Icon, onClear, onSubmit, children, ...input }: SiteFieldProps) {
  const { t } = useTranslation();
  const id = useId();
  const clearLabel = t('links.input.clear');
  return (
    <form
      className="links-input"
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
    >
      <div className="links-input__field">
        <Icon />
        <input
          id={id}
          type="text"
          dir="auto"
          placeholder={label}
          aria-label={label}
          spellCheck={false}
          autoComplete="off"
          autoCapitalize="off"
          {...input}
        />
        {onClear && (
          <button type="button" className="tk-icon-button" aria-label={clearLabel} title={clearLabel} onClick={onClear}>
            <CloseIcon />
          </button>
        )}
      </div>
      <div className="links-input__actions">{children}</div>
    </form>
  );
}
