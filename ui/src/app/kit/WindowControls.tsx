import type { ComponentProps } from 'react';
import { useTranslation } from 'react-i18next';
import { CloseIcon, CollapseIcon, ExpandIcon, type IconComponent } from './icons.ts';
import { keepFocus } from './keepFocus.ts';
import { requestMainWindowClose, useMainWindowExpanded } from './mainWindow.ts';

/** The buttons of the frameless main window, for every bar at its top. */
export function WindowControls() {
  const { t } = useTranslation();
  const [expanded, toggleExpanded] = useMainWindowExpanded();
  return (
    <div className="app-topbar__group">
      <TopBarDisc
        icon={expanded ? CollapseIcon : ExpandIcon}
        label={expanded ? t('shell.topBar.collapse') : t('shell.topBar.expand')}
        onMouseDown={keepFocus}
        onClick={toggleExpanded}
      />
      <TopBarDisc icon={CloseIcon} label={t('common.close')} onMouseDown={keepFocus} onClick={requestMainWindowClose} />
    </div>
  );
}

interface TopBarDiscProps extends ComponentProps<'button'> {
  icon: IconComponent;
  label: string;
  badge?: boolean;
}

export const TopBarDisc = ({ icon: Icon, label, badge = false, ...button }: TopBarDiscProps) => (
  <button type="button" className="app-topbar__disc" aria-label={label} title={label} {...button}>
    <Icon size={14} />
    {badge && <span className="app-topbar__dot" />}
  </button>
);
