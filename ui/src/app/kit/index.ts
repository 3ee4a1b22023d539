/**
 * The components and functions that pages are made of. Use the most specific one that fits.
 *
 * Full pages (`q-`): UiPage > UiPageTitle, UiColumns, UiSectionLabel; UiCard, UiDivider, UiStatTile; UiDisc, UiChip,
 * UiSpinner; UiTextLink, UiBackLink, UiSwitch, UiCloseButton.
 * Tool screens (`tk-`): TkTool with TkHeader; TkStatus, TkPanel, TkRow, TkStat; TkTiles, TkChips, TkTabs, TkToggle;
 * TkButton, TkTextButton, TkHeaderButton, TkIconButton; TkNotice, TkProgress, TkSpinner; TkDrop; TkEmblem. CSS
 * classes without a component: tk-toolbar, tk-search, tk-empty, tk-stats, tk-description, tk-wide-button,
 * tk-footer-note, tk-footer-copy, tk-footer-actions, tk-row--card, tk-row__open.
 * Forms: TkForm with TkField; OverlaySelect for a choice that takes little space. ViewStack is for a screen that
 * temporarily replaces another, such as a form that edits an entry of a list. It also moves the focus.
 * Settings and lists (`ox-`): SettingsKitPanel > SettingsKitRowButton, SettingsKitExpandableRow, SettingsKitRow;
 * SettingsKitPill, SettingsKitSwitch; SettingsKitFeedback, SettingsKitBanner, SettingsKitNote.
 * Dialogs: ModalDialog with ModalButton and ModalAbout. Other layers use usePresence, useDialogFocusTrap,
 * useDialogEnterKey and useEscapeKey.
 * Temporary messages: toastStore.show, or useExpiry for those inside a page.
 * Code that is only loaded when it is needed: LoadedPart. Bars at the top of the main window end with WindowControls.
 *
 * `../art/` contains the emblem, the wordmark, and `useAnimatedCanvas` for animated pictures.
 *
 * Icons are components from `icons.ts`. Arrows and chevrons follow the writing direction automatically.
 * Tones are given by name; an unknown one is shown as cyan. Green means that all is well, cyan that something can be
 * pressed or is selected.
 * While the action of a button is running, the button is `busy` instead of `disabled`, so that it keeps its colour.
 * Every `title` is shown as a tooltip in the client's style.
 * The kits are in a cascade layer, so a page's own styles always override them. Horizontal movements are multiplied by
 * `--along`, which depends on the writing direction.
 * `ui/gallery.html` shows everything: `npx vite`, then /gallery.html. Its sample `screen` is a template for new tools.
 */
export { formatBytes } from './bytes.ts';
export { type DateLike, formatShortDate, readDate } from './dates.ts';
export { FOCUSABLE_SELECTOR, focusableElements, useDialogFocusTrap, useModalFocus } from './dialog/focus.ts';
export { useDialogEnterKey, useEscapeKey } from './dialog/keys.ts';
export { ModalAbout } from './dialog/ModalAbout.tsx';
export { ModalButton, ModalDialog } from './dialog/ModalDialog.tsx';
export {
  isInsideOverlays,
  isModalOverlayOpen,
  OVERLAY_ROOT_ID,
  overlayRoot,
  useOverlayModalOpen,
} from './dialog/overlays.ts';
export { PRESENCE_LEAVE_MS, type PresenceState, usePresence } from './dialog/presence.ts';
export { droppedFilePaths } from './droppedFiles.ts';
export type { IconComponent } from './icons.ts';
export { LoadedPart } from './LoadedPart.tsx';
export {
  motionReducedNow,
  prefersReducedMotion,
  useMotionReduced,
  usePrefersLight,
  usePrefersReducedMotion,
  useWideLayout,
} from './media.ts';
export { UiCard, UiDivider, UiStatTile } from './page/Card.tsx';
export { UiBackLink, UiCloseButton, UiSwitch, UiTextLink } from './page/Controls.tsx';
export { UiChip, UiDisc, UiSpinner, UiToneChip } from './page/Marks.tsx';
export { UiColumns, UiPage, UiPageTitle, UiSectionLabel } from './page/Page.tsx';
export { OverlaySelect } from './popover/OverlaySelect.tsx';
export { SettingsKitDismiss, SettingsKitPill, SettingsKitSpinner, SettingsKitSwitch } from './settings/Controls.tsx';
export { SettingsKitBanner, SettingsKitFeedback, SettingsKitNote } from './settings/Messages.tsx';
export {
  SETTINGS_KIT_TINTS,
  SettingsKitChevron,
  SettingsKitExpandableRow,
  SettingsKitPanel,
  SettingsKitRow,
  SettingsKitRowButton,
} from './settings/Rows.tsx';
export { DEFAULT_TOAST_DURATION_MS, type ToastMessage, type ToastTone, toastStore } from './toast.ts';
export { classNames, TONES, type Tone, tintedToneClass, toneClass, toneName } from './tones.ts';
export { TkButton, TkExtensionPill, TkHeaderButton, TkIconButton, TkTextButton } from './tool/Buttons.tsx';
export { TkCheck, TkCheckButton, TkChips, TkTabs, TkTiles, TkToggle } from './tool/Choices.tsx';
export { TkDrop, type TkDropFile } from './tool/Drop.tsx';
export { TkEmblem } from './tool/Emblem.tsx';
export { TkField, TkForm } from './tool/Field.tsx';
export { TkGate, TkHeader, TkTool } from './tool/Frame.tsx';
export { TkNotice, TkProgress, TkSpinner, TkToast } from './tool/Messages.tsx';
export { TkAvatar, TkPanel, TkRow, TkSectionLabel, TkSeverity, TkStat, TkStatus } from './tool/Rows.tsx';
export { ToastLayer } from './tool/ToastLayer.tsx';
export { ToolContext, type ToolContextValue, type ToolGate, type ToolScreenProps } from './tool/ToolContext.ts';
export { installTooltips } from './tooltip/tooltip.ts';
export { useExpiry } from './useExpiry.ts';
export { ViewStack } from './ViewStack.tsx';
export { TopBarDisc, WindowControls } from './WindowControls.tsx';
