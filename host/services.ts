import type {
  BackendRecord,
  ExternalLinks,
  MessageHandlers,
  PushChannel,
  PushPayloads,
  RequestHandlers,
} from '../contract/index.ts';
import type { DesktopWindow, Platform } from '../platform/types.ts';
import type { Words } from './words.ts';

/**
 * What the host's controllers share. `startHost` makes it and hands it to each of them; nothing here
 * lives at module level, so that a test can run several hosts in one process.
 */
export interface Services {
  readonly platform: Platform;
  readonly paths: Paths;
  readonly settings: Settings;
  readonly log: Log;
  readonly backend: Backend;
  readonly lifecycle: Lifecycle;
  readonly words: Words;
  /** To the main window, then every tool window, then every session viewer. */
  broadcastToRenderer<C extends PushChannel>(channel: C, payload: PushPayloads[C]): void;
  /** The address at which a window finds the page of a route such as "#/widget/notes"; by default "#/boot". */
  buildRendererAppUrl(hash?: string, query?: Record<string, string>): string;
}

/**
 * What a controller answers the pages. It returns them as `handlers: { ... } satisfies PageHandlers`, so
 * that `handlers.ts`, where those of all controllers come together, can tell which ones are still missing.
 */
export interface PageHandlers {
  requests?: Partial<RequestHandlers<DesktopWindow>>;
  messages?: Partial<MessageHandlers<DesktopWindow>>;
}

export interface Paths {
  configHome: string;
  /** Shared with the backend. */
  appData: string;
  /** The backend's own settings; the host only reads there. */
  cnf: string;
  installPrefix: string;
  /** The file of a push socket; null when there is no safe place for it, which the log has told then. */
  socketPath(name: string): string | null;
  /** A file that comes with the client: the page bundle, the app icon, the tray's pictures. */
  resolveResourcePath(...parts: string[]): string;
}

/** What the environment or the installation's settings file decides. */
export interface Settings {
  development: boolean;
  /** Sent as `X-Secret-Key`; null when the installation has none. */
  secret: string | null;
  toolPassPhrase: string | null;
  appPort: number;
  webSite: string | null;
  externalLinks: ExternalLinks;
  /** A host name. */
  referenceSite: string | null;
  rendererDevServerUrl: string | null;
  extensionIds: string[];
  browser: string | null;
}

export interface Log {
  /** Information and warnings reach the console in development builds only. */
  devLog(...values: unknown[]): void;
  devWarn(...values: unknown[]): void;
  devError(...values: unknown[]): void;
  /** A line of the start-up log, kept on disk. */
  logStartup(line: string): void;
}

export interface Backend {
  /** Rejects with the bridge's own words; 0 or null waits without end. */
  sendPythonRequest(payload: BackendRecord, timeoutMs?: number | null): Promise<BackendRecord>;
}

export interface Lifecycle {
  /** Set for good once the client is on its way out. */
  readonly isQuitting: boolean;
  quit(exitCode?: number): void;
  restart(): void;
}
