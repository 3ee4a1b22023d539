import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { APPEARANCE_MODES, type AppearanceMode, type AppearanceState } from '../../../../contract/index.ts';
import { AppearanceIcon, DarkIcon, type IconComponent, LightIcon, SystemIcon } from '../kit/icons.ts';
import { SettingsKitRow } from '../kit/settings/Rows.tsx';
import { classNames } from '../kit/tones.ts';
import { useWidth } from '../kit/useWidth.ts';

const DEFAULT_APPEARANCE: AppearanceMode = 'dark';
const MODE_ICONS: Record<AppearanceMode, IconComponent> = { system: SystemIcon, dark: DarkIcon, light: LightIcon };

export function AppearanceRow() {
  const { t } = useTranslation();
  const row = useRef<HTMLDivElement>(null);
  const [isStacked, setStacked] = useState(false);
  const width = useWidth(row);
  const title = t('settings.appearance.title');
  // biome-ignore lint/correctness/useExhaustiveDependencies: both decide whether the control fits beside the title
  useLayoutEffect(() => {
    const [label, control] = [...(row.current?.children ?? [])].map((part) => part.getBoundingClientRect());
    setStacked(label !== undefined && control !== undefined && control.top >= label.bottom);
  }, [width, title]);
  return (
    <div ref={row} className={classNames('ox-appearance-row', isStacked && 'ox-appearance-row--stacked')}>
      <SettingsKitRow icon={AppearanceIcon} title={title} />
      <AppearanceControl />
    </div>
  );
}

/** The appearance in the host's answer; undefined if the host fails. */
async function modeIn(answer?: Promise<AppearanceState>): Promise<AppearanceMode | undefined> {
  const state = await answer?.catch(() => null);
  return APPEARANCE_MODES.find((mode) => mode === state?.appearance);
}

function AppearanceControl() {
  const { t } = useTranslation();
  const [chosen, setChosen] = useState<AppearanceMode>(DEFAULT_APPEARANCE);
  // Only the user's choice is animated, but not the initial value from the host.
  const [isAnimated, setAnimated] = useState(false);

  useEffect(() => {
    void modeIn(globalThis.desktopBridge?.getAppearance?.()).then((mode) => mode && setChosen(mode));
  }, []);
  const choose = (mode: AppearanceMode) => {
    setAnimated(true);
    setChosen(mode);
    void modeIn(globalThis.desktopBridge?.setAppearance?.(mode)).then((kept) => kept && setChosen(kept));
  };

  const places = { '--count': APPEARANCE_MODES.length, '--index': APPEARANCE_MODES.indexOf(chosen) } as CSSProperties;
  return (
    <div
      className={classNames('ox-appearance', isAnimated && 'ox-appearance--glides')}
      style={places}
      role="radiogroup"
      aria-label={t('settings.appearance.title')}
    >
      <span className="ox-appearance__thumb" aria-hidden="true" />
      {APPEARANCE_MODES.map((mode) => {
        const Icon = MODE_ICONS[mode];
        return (
          // biome-ignore lint/a11y/useSemanticElements: it holds more than a radio input can show
          <button
            key={mode}
            type="button"
            role="radio"
            aria-checked={mode === chosen}
            className={classNames('ox-appearance__segment', mode === chosen && 'ox-appearance__segment--selected')}
            onClick={() => choose(mode)}
          >
            <Icon size={14} />
            {t(`settings.appearance.${mode}`)}
          </button>
        );
      })}
    </div>
  );
}
