/**
 * The parts that every page is built of. Take the most particular one that fits.
 *
 * Full pages (`q-`): UiPage > UiPageTitle (the head of everything that is no tool), UiColumns, UiSectionLabel; UiCard,
 * UiDivider, UiStatTile; UiDisc, UiChip, UiSpinner; UiTextLink, UiBackLink, UiSwitch, UiCloseButton.
 * Tool screens (`tk-`): TkTool with TkHeader; TkStatus, TkPanel, TkRow, TkStat; TkTiles, TkChips, TkTabs, TkToggle;
 * TkButton, TkTextButton, TkHeaderButton, TkIconButton; TkNotice, TkProgress, TkSpinner; TkDrop; TkEmblem. Plain
 * classes beside them: tk-toolbar, tk-search, tk-empty, tk-stats, tk-description, tk-wide-button, tk-footer-note,
 * tk-footer-copy, tk-footer-actions, tk-row--card, tk-row__open.
 * Forms: TkForm with TkField; OverlaySelect for one of several where there is little room. A screen that covers another
 * for a while, such as a form over its list, goes into a ViewStack: that takes the keyboard along, there and back.
 * Settings and lists (`ox-`): SettingsKitPanel > SettingsKitRowButton, SettingsKitExpandableRow, SettingsKitRow;
 * SettingsKitPill, SettingsKitSwitch; SettingsKitFeedback, SettingsKitBanner, SettingsKitNote.
 * Dialogs: ModalDialog with ModalButton, and ModalAbout; layers of their own use usePresence, useDialogFocusTrap,
 * useDialogEnterKey and useEscapeKey.
 * A passing word: toastStore.show. What a page itself shows for a while: useExpiry.
 * What is loaded only when it is shown: LoadedPart. A bar at a window's upper edge ends with WindowControls.
 *
 * The emblem and the wordmark lie in `../art/`, with `useAnimatedCanvas` for any picture that moves.
 *
 * Icons come from `icons.ts`, as components; arrows and chevrons turn with the writing direction by themselves.
 * Tones are names; an unknown one shows as cyan. Green means well, cyan can be pressed or is chosen.
 * A button at work is `busy`, not `disabled`: it keeps its colour. Every `title` becomes a tooltip in the client's look.
 * A page's own styles win over the kits' whatever their selectors, since the kits lie in a cascade layer. What slides
 * along the line is multiplied by `--along`.
 * `ui/gallery.html` shows everything: `npx vite`, then /gallery.html. Its `screen` is a whole tool, to start from.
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
