import * as icons from '../../kit/icons.ts';

const FINDING_ICONS = {
  'app-window': icons.AppWindowIcon,
  'at-sign': icons.AtSignIcon,
  'badge-check': icons.BadgeIcon,
  binary: icons.BinaryIcon,
  bitcoin: icons.CoinsIcon,
  brain: icons.BrainIcon,
  'code-xml': icons.CodeIcon,
  cog: icons.CogIcon,
  'dice-5': icons.DiceIcon,
  download: icons.DownloadIcon,
  drama: icons.MaskIcon,
  'eye-off': icons.HideIcon,
  file: icons.FileIcon,
  'file-archive': icons.ArchiveIcon,
  'file-question': icons.UnknownFileIcon,
  'file-text': icons.FileTextIcon,
  'folder-search': icons.MissingFolderIcon,
  forward: icons.RedirectIcon,
  globe: icons.GlobeIcon,
  'hard-drive': icons.DriveIcon,
  hash: icons.HashIcon,
  'indent-increase': icons.IndentIcon,
  lock: icons.LockIcon,
  'lock-open': icons.UnlockIcon,
  mail: icons.MailIcon,
  'map-pin': icons.PlaceIcon,
  'message-circle': icons.ChatIcon,
  monitor: icons.MonitorIcon,
  phone: icons.PhoneIcon,
  router: icons.RouterIcon,
  signpost: icons.SignpostIcon,
  'spell-check-2': icons.SpellingIcon,
  tag: icons.TagIcon,
  'text-cursor': icons.TextCursorIcon,
  users: icons.UsersIcon,
};

export type FindingIconId = keyof typeof FINDING_ICONS;

export const findingIcon = (icon: string): icons.IconComponent =>
  (Object.hasOwn(FINDING_ICONS, icon) && FINDING_ICONS[icon as FindingIconId]) || icons.InfoIcon;
