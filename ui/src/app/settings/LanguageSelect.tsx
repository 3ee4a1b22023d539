import { type CSSProperties, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { useEscapeKey } from '../kit/dialog/keys.ts';
import { overlayRoot } from '../kit/dialog/overlays.ts';
import { CheckIcon, ChevronDownIcon } from '../kit/icons.ts';
import { placeAnchoredPopover } from '../kit/popover/placeAnchoredPopover.ts';
import { stepFocus } from '../kit/popover/stepFocus.ts';
import { useDismiss } from '../kit/popover/useDismiss.ts';
import { classNames } from '../kit/tones.ts';
import { SUPPORTED_LANGUAGES, type SupportedLanguage } from '../languages.ts';
import '../kit/popover/popover.css';

/** The entry of the interface language. */
export function useCurrentLanguage(): SupportedLanguage | undefined {
  const { i18n } = useTranslation();
  return SUPPORTED_LANGUAGES.find(({ code }) => code === i18n.language) ?? SUPPORTED_LANGUAGES[0];
}

export function LanguageSelect() {
  const { t } = useTranslation();
  const [place, setPlace] = useState<CSSProperties | null>(null);
  const button = useRef<HTMLButtonElement>(null);
  const toggle = () => {
    if (place || !button.current) return setPlace(null);
    const viewport = { width: window.innerWidth, height: window.innerHeight };
    setPlace(placeAnchoredPopover(button.current.getBoundingClientRect(), viewport, { maxHeight: 340 }));
  };
  return (
    <div className="settings-page__language-select ox-language">
      <button
        ref={button}
        type="button"
        className="ox-select"
        aria-haspopup="menu"
        aria-expanded={place !== null}
        aria-label={t('settings.language.menuLabel')}
        onClick={toggle}
      >
        {useCurrentLanguage()?.nativeName}
        <ChevronDownIcon className={classNames('ox-select__chevron', place && 'ox-select__chevron--open')} size={16} />
      </button>
      {place && <LanguageMenu place={place} button={button} onClose={() => setPlace(null)} />}
    </div>
  );
}

interface LanguageMenuProps {
  place: CSSProperties;
  button: RefObject<HTMLButtonElement | null>;
  onClose: () => void;
}

function LanguageMenu({ place, button, onClose }: LanguageMenuProps) {
  const { t, i18n } = useTranslation();
  const menu = useRef<HTMLDivElement>(null);
  const current = useCurrentLanguage();
  const host = overlayRoot();
  const closeAndReturn = () => {
    button.current?.focus({ preventScroll: true });
    onClose();
  };
  useEscapeKey(closeAndReturn);
  useDismiss(menu, button, onClose);
  useLayoutEffect(() => menu.current?.querySelector<HTMLElement>('[aria-checked="true"]')?.focus(), []);

  if (!host) return null;
  return createPortal(
    <div
      ref={menu}
      className="popover settings-page__language-select__menu ox-select-menu"
      style={place}
      role="menu"
      tabIndex={-1}
      aria-label={t('settings.language.menuLabel')}
      onKeyDown={(event) => stepFocus(event, menu.current)}
    >
      {SUPPORTED_LANGUAGES.map(({ code, nativeName, englishName }) => {
        const isCurrent = code === current?.code;
        return (
          <button
            key={code}
            type="button"
            role="menuitemradio"
            aria-checked={isCurrent}
            lang={code}
            className={classNames(
              'settings-page__language-select__option ox-select-menu__option',
              isCurrent && 'settings-page__language-select__option--active ox-select-menu__option--active',
            )}
            onClick={() => {
              void i18n.changeLanguage(code);
              closeAndReturn();
            }}
          >
            <span className="settings-page__language-select__option-native">{nativeName}</span>
            <span className="settings-page__language-select__option-english ox-select-menu__secondary" lang="en">
              {englishName}
            </span>
            {isCurrent && <CheckIcon size={15} />}
          </button>
        );
      })}
    </div>,
    host,
  );
}
