import { type CSSProperties, useState } from 'react';
import {
  HomeIcon,
  type IconComponent,
  LockIcon,
  NetworkIcon,
  SecurityIcon,
  SettingsIcon,
  ToolsIcon,
} from '../kit/icons.ts';
import { classNames } from '../kit/tones.ts';
import type { NavPage } from '../routes.ts';

export const NAV_ICONS: Record<NavPage, IconComponent> = {
  home: HomeIcon,
  security: SecurityIcon,
  network: NetworkIcon,
  widgets: ToolsIcon,
  settings: SettingsIcon,
};

export interface NavBarItem {
  key: NavPage;
  label: string;
  disabled?: boolean;
  locked?: boolean;
  /** Why it is locked. */
  lockedHint?: string;
}

interface AppNavBarProps {
  items: NavBarItem[];
  activeKey: string;
  onSelect: (item: NavBarItem) => void;
}

export function AppNavBar({ items, activeKey, onSelect }: AppNavBarProps) {
  const activeIndex = items.findIndex((item) => item.key === activeKey);
  const turns = useTurns(activeIndex);
  const columns = { '--q-tab-count': Math.max(1, items.length), '--q-tab-index': Math.max(0, activeIndex) };
  return (
    <nav className="app-navbar" aria-label="Primary" style={columns as CSSProperties}>
      {activeIndex >= 0 && (
        <span className="app-navbar__lens" aria-hidden="true">
          <span
            key={turns}
            className={classNames('app-navbar__lens-bead', turns > 0 && 'app-navbar__lens-bead--squash')}
          />
        </span>
      )}
      <ul className="app-navbar__list">
        {items.map((item, index) => (
          <NavBarSlot
            key={item.key}
            item={item}
            position={index + 1}
            active={index === activeIndex}
            onSelect={onSelect}
          />
        ))}
      </ul>
    </nav>
  );
}

interface NavBarSlotProps {
  item: NavBarItem;
  position: number;
  active: boolean;
  onSelect: (item: NavBarItem) => void;
}

function NavBarSlot({ item, position, active, onSelect }: NavBarSlotProps) {
  const { key, label, disabled, locked, lockedHint } = item;
  const Icon = NAV_ICONS[key];
  const states = [active && 'active', disabled && 'disabled', locked && 'locked'];
  return (
    <li className={classNames('app-navbar__slot', ...states.map((state) => state && `app-navbar__slot--${state}`))}>
      <button
        type="button"
        className="app-navbar__trigger"
        aria-current={active ? 'page' : undefined}
        aria-label={label}
        aria-keyshortcuts={`Control+${position}`}
        aria-description={locked ? lockedHint : undefined}
        title={locked ? lockedHint : label}
        disabled={disabled}
        onClick={() => onSelect(item)}
      >
        <span className="app-navbar__icon">
          <Icon size={18} />
          {locked && <LockIcon className="app-navbar__lock" size={8} strokeWidth={3} />}
        </span>
        <span className="app-navbar__label">{label}</span>
      </button>
    </li>
  );
}

/** How often the active item has changed from one to another; each time the lens gets a new bead to squash. */
function useTurns(activeIndex: number): number {
  const [{ index, turns }, setLast] = useState({ index: activeIndex, turns: 0 });
  if (index !== activeIndex) {
    setLast({ index: activeIndex, turns: index >= 0 && activeIndex >= 0 ? turns + 1 : turns });
  }
  return turns;
}
