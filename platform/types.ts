/**
 * The desktop as the rest of the client knows it: windows, a tray, notices, displays, dialogs.
 * How each is reached lies in the files beside this one and shows nowhere else.
 */
import type { ExternalLinks, FileFilter, PushChannel, PushPayloads } from '../contract/index.ts';

export interface Point {
  x: number;
  y: number;
}
export interface Size {
  width: number;
  height: number;
}
export interface Rect extends Point, Size {}

export type Unsubscribe = () => void;
/** Listens to one event; the function that it returns ends that. */
export type Subscribe<P = void> = (listener: (payload: P) => void) => Unsubscribe;

export interface Platform {
  readonly displays: Displays;
  readonly theme: Theme;
  readonly notices: Notices;
  readonly dialogs: Dialogs;
  readonly shell: DesktopShell;
  readonly clipboard: Clipboard;
  readonly power: { onResume: Subscribe; onUnlock: Subscribe };
  /**
   * How the pages reach an https address: "DIRECT", or proxies in the order of choice, such as
   * "PROXY proxy.example:8080;DIRECT". Rejects when that can't be told.
   */
  findProxy(address: string): Promise<string>;

  /** Makes a hidden window; it loads `url` at once. */
  createWindow(options: WindowOptions): DesktopWindow;
  /**
   * A page that nobody sees. It has the bridge, and the browser's leave to capture the primary display; on a Wayland
   * desktop its user chooses what is captured.
   */
  createScreenReader(url: string): DesktopWindow;
  /** What a screen reader captures; null where only its user knows. */
  readonly readDisplay: Display | null;
  /** A panel that can show it may come later, or never: the icon then waits unseen. */
  createTray(options: TrayOptions): Tray;
  /** Whether there is a tray icon to be seen. */
  readonly trayShown: boolean;
  /**
   * The desktop draws larger or smaller from now on, which no open window can follow: all are closed after this
   * event, and those that it makes have the new size.
   */
  readonly onRescaled: Subscribe;
  /** Closes every window without asking, and all that the platform started. */
  close(): Promise<void>;
  /** Why there can be no windows any more: the browser or the display is gone, or never came. */
  readonly lost: Promise<string>;
}

/** The host's end of `desktopBridge`. Arguments come from pages: check them before use. */
export interface BridgeHost {
  request(from: DesktopWindow, channel: string, args: unknown[]): Promise<unknown>;
  message(from: DesktopWindow, channel: string, args: unknown[]): void;
  /** Whether a push makes an older one worthless that its page has not got to yet; without a rule none does. */
  outdates: { [C in PushChannel]?: (newer: PushPayloads[C], older: PushPayloads[C]) => boolean };
  /** What the pages find on the bridge without asking. */
  externalLinks: ExternalLinks;
}

// ---- Windows ----

export interface WindowOptions {
  url: string;
  /** Without a position the desktop places the window. */
  bounds: Size & Partial<Point>;
  title?: string;
  /** Default: a resizable window. A fixed one changes its size only through `setBounds`. */
  fixedSize?: boolean;
  minSize?: Size;
  /** The page moves the window by what it marks with `data-window-drag`, and resizes it by its edges. */
  frameless?: boolean;
  /** Only what the page paints, and paints opaque, is there to be seen and clicked. */
  transparent?: boolean;
  backgroundColor?: string;
  /** Default: the window shows itself when its first paint is ready. */
  show?: 'when-painted' | 'when-painted-without-focus' | 'never';
  /** Above full-screen windows too, and on every workspace. It has the pointer, but never the keyboard. */
  overEverything?: boolean;
  skipTaskbar?: boolean;
  /** Kept above this window. */
  parent?: DesktopWindow;
  /** Installs `desktopBridge` before the page's first script. */
  bridge?: boolean;
  /**
   * Whether the window may close when the user or the desktop asks. Default: yes. A page without the bridge closes
   * unasked as long as nobody has used it.
   */
  allowClose?: () => boolean;
  /**
   * Whether the main frame may go to another document; redirects are asked about too. Default: yes, but with the
   * bridge only to the page that the host itself loaded.
   */
  allowNavigation?: (url: string) => boolean;
  /** The page asked for a new window. It never gets one; this may open the address elsewhere. */
  onNewWindow?: (url: string) => void;
}

export interface DesktopWindow {
  readonly id: number;
  readonly destroyed: boolean;
  readonly visible: boolean;
  readonly minimized: boolean;
  /** From the start of a load of the main frame to its end. */
  readonly loading: boolean;
  readonly url: string;
  /** Where the window stands; for a minimised one, where it will when it comes back. */
  readonly bounds: Rect;

  show(): void;
  showWithoutFocus(): void;
  hide(): void;
  minimize(): void;
  restore(): void;
  focus(): void;
  /** Resolves with the place that the desktop gave the window. */
  setBounds(bounds: Rect): Promise<Rect>;
  setBackgroundColor(color: string): void;
  /** Asks the window to close, as its close button does. */
  close(): void;
  /** Closes it without asking. */
  destroy(): void;

  load(url: string): void;
  reload(options?: { bypassCache?: boolean }): void;
  /** The value of an expression in the page; rejects when the page cannot answer. */
  run(expression: string): Promise<unknown>;
  /** Writes the page to a new file, on sheets of the sizes that its styles ask for. */
  printToPdf(file: string): Promise<void>;
  /** Sends to the page's bridge; a page that does not listen misses it. */
  send<C extends PushChannel>(channel: C, payload: PushPayloads[C]): void;

  on<E extends keyof WindowEvents>(event: E, listener: (payload: WindowEvents[E]) => void): Unsubscribe;
}

export interface WindowEvents {
  'ready-to-show': undefined;
  shown: undefined;
  hidden: undefined;
  minimized: undefined;
  restored: undefined;
  /** Every step of a move or a resize, whoever caused it. */
  moved: Rect;
  resized: Rect;
  closed: undefined;

  'load-started': undefined;
  'load-finished': undefined;
  'load-failed': { code: number; description: string; url: string; mainFrame: boolean };
  /** Another document, or another place in the same one. */
  navigated: { url: string; mainFrame: boolean; sameDocument: boolean };
  /** Only of pages that have the bridge. */
  console: { level: 'debug' | 'info' | 'warning' | 'error'; text: string; source: string; line: number };
  'page-gone': { reason: string };
}

// ---- The rest of the desktop ----

export interface Display {
  id: string;
  bounds: Rect;
  /** Without the desktop's panels. */
  workArea: Rect;
  scaleFactor: number;
}
export interface Displays {
  all(): Display[];
  primary(): Display;
  /** The display that shows most of the rectangle, or the nearest one. */
  matching(rect: Rect): Display;
}

export interface Theme {
  /** What the pages are told; "system" follows the desktop. */
  source: 'system' | 'dark' | 'light';
  /** What that comes to now. */
  readonly dark: boolean;
  /** `dark` changed, through the desktop or through `source`. */
  readonly onChange: Subscribe;
}

export interface Notice {
  title: string;
  body: string;
  icon?: string;
  onClick?: () => void;
}
export interface Notices {
  readonly supported: boolean;
  /** Resolves once the desktop has it, or cannot have it. */
  show(notice: Notice): Promise<void>;
}

export interface OpenDialog {
  /** The dialog belongs to this window. */
  window?: DesktopWindow | null;
  title?: string;
  /** A file or a folder to start at. */
  defaultPath?: string;
  filters?: FileFilter[];
}
/** Each answers the chosen paths; none when the user cancelled. Rejects where the desktop has no dialog for it. */
export interface Dialogs {
  openFiles(options: OpenDialog & { multiple?: boolean }): Promise<string[]>;
  openFolder(options: OpenDialog): Promise<string | null>;
  saveFile(options: OpenDialog): Promise<string | null>;
}

export interface DesktopShell {
  /** Opens an address in the default browser. */
  openExternal(url: string): Promise<void>;
  /** Opens a file with its default program; answers an error text, empty when it opened. */
  openPath(path: string): Promise<string>;
  showInFolder(path: string): void;
  folder(name: 'home' | 'downloads' | 'documents'): string;
}

/** Pages write to it by themselves; but they reach it only while they have the focus. */
export interface Clipboard {
  /** Empty when it holds no text. */
  readText(): Promise<string>;
  clear(): void;
}

export type MenuEntry =
  | { type: 'separator' }
  | {
      type?: 'item';
      label: string;
      /** A PNG file; its `@2x` companion is used on dense displays. */
      icon?: string | undefined;
      enabled?: boolean;
      click?: () => void;
      submenu?: MenuEntry[];
    };
export interface TrayOptions {
  icon: string;
  tooltip: string;
  menu: MenuEntry[];
  onClick: () => void;
}
export interface Tray {
  /** False while no panel shows the icon. */
  readonly shown: boolean;
  setIcon(path: string): void;
  setTooltip(text: string): void;
  setMenu(menu: MenuEntry[]): void;
}
