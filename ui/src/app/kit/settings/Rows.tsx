import { type ComponentProps, type ReactNode, type Ref, useId } from 'react';
import { ChevronEndIcon, ExternalIcon, type IconComponent, LockIcon, SettingsIcon } from '../icons.ts';
import { UiChip } from '../page/Marks.tsx';
import { classNames, toneClass } from '../tones.ts';

const SETTINGS_KIT_TINTS = ['cyan', 'red', 'amber', 'green'];

interface RowText {
  icon?: IconComponent;
  /** One of `SETTINGS_KIT_TINTS`. Any other is shown as cyan. */
  tint?: string;
  title: string;
  subtitle?: string;
  subtitleTone?: 'info' | 'success' | 'amber' | '';
}

interface SettingsKitRowProps extends RowText {
  glows?: boolean;
  titleRef?: Ref<HTMLSpanElement>;
  value?: string;
  accessory?: ReactNode;
}

/** The content of a settings row. It is not interactive by itself, but can be placed in a button. */
export function SettingsKitRow(props: SettingsKitRowProps) {
  const { icon: Icon = SettingsIcon, tint = 'cyan', glows = true, title, titleRef, subtitle } = props;
  const { subtitleTone, value, accessory } = props;
  const tone = SETTINGS_KIT_TINTS.includes(tint) ? tint : 'cyan';
  return (
    <span className={classNames('ox-row', subtitle && 'ox-row--subtitled', toneClass(tone))}>
      <span className="ox-row__icon" aria-hidden="true">
        <Icon className={glows ? 'q-glow' : undefined} />
      </span>
      <span className="ox-row__text">
        <span className="ox-row__title" ref={titleRef}>
          {title}
        </span>
        {subtitle && (
          <span className={classNames('ox-row__subtitle', subtitleTone && `ox-row__subtitle--${subtitleTone}`)}>
            {subtitle}
          </span>
        )}
      </span>
      {value && (
        <span className="ox-row__value" title={value}>
          {value}
        </span>
      )}
      {accessory}
    </span>
  );
}

function SettingsKitChevron({ external = false }: { external?: boolean }) {
  if (external) return <ExternalIcon className="ox-row__chevron ox-row__chevron--external" />;
  return <ChevronEndIcon className="ox-row__chevron" />;
}

type SettingsKitRowButtonProps = RowText & { value?: string; external?: boolean } & Omit<
    ComponentProps<'button'>,
    'title' | 'value'
  >;

/** A settings row that opens something. `external` shows that it opens outside of the client. */
export function SettingsKitRowButton(props: SettingsKitRowButtonProps) {
  const { icon, tint, title, subtitle, subtitleTone, value, external, className, ...button } = props;
  const row = { icon, tint, title, subtitle, subtitleTone, value };
  return (
    <button type="button" {...button} className={classNames('ox-row-button', className)}>
      <SettingsKitRow {...row} accessory={<SettingsKitChevron external={external} />} />
    </button>
  );
}

interface SettingsKitExpandableRowProps extends RowText {
  rowRef?: Ref<HTMLDivElement>;
  /** Becomes the attribute `data-row`, which pages use to find the row. */
  rowKey?: string;
  /** Shown at the end of the row unless it is locked, like `badge`. */
  meta?: string;
  badge?: string;
  expanded?: boolean;
  showsDivider?: boolean;
  disabled?: boolean;
  /** A locked row cannot be opened, and shows the reason. */
  locked?: boolean;
  lockedLabel?: string;
  lockedHint?: string;
  onToggle: () => void;
  children?: ReactNode;
}

/** A section of a settings list that expands when it is pressed. */
export function SettingsKitExpandableRow(props: SettingsKitExpandableRowProps) {
  const { icon, tint, title, subtitle, subtitleTone, rowRef, rowKey, meta, badge, onToggle, children } = props;
  const { expanded = false, showsDivider = true, disabled = false, locked = false, lockedLabel, lockedHint } = props;
  const contentId = useId();
  const open = expanded && !locked;
  const hint = (locked && lockedHint) || undefined;

  const accessory = (
    <span className="ox-expandable__accessory">
      {badge && !locked && <UiChip tone="cyan">{badge}</UiChip>}
      {locked && lockedLabel && (
        <span className="ox-expandable__lock-chip" aria-hidden="true">
          <UiChip icon={LockIcon}>{lockedLabel}</UiChip>
        </span>
      )}
      <ChevronEndIcon className="ox-row__chevron ox-expandable__chevron" />
    </span>
  );
  return (
    <div
      ref={rowRef}
      className={classNames(
        'ox-expandable',
        open && 'ox-expandable--open',
        showsDivider && 'ox-expandable--divided',
        locked && 'ox-expandable--locked',
      )}
      data-row={rowKey || undefined}
      title={hint}
    >
      <button
        type="button"
        className="ox-row-button ox-expandable__trigger"
        aria-expanded={open}
        aria-controls={open ? contentId : undefined}
        aria-description={hint}
        disabled={disabled || locked}
        onClick={onToggle}
      >
        <SettingsKitRow
          {...{ icon, tint, title, subtitle, subtitleTone }}
          value={locked ? '' : meta}
          accessory={accessory}
        />
      </button>
      {open && (
        <div id={contentId} className="ox-expandable__content">
          {children}
        </div>
      )}
    </div>
  );
}

/** A rounded box that groups rows. */
export const SettingsKitPanel = ({ className, children }: { className?: string; children?: ReactNode }) => (
  <div className={classNames('ox-panel', className)}>{children}</div>
);
