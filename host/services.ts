import type { BackendRecord, PushChannel, PushPayloads } from '../contract/index.ts';
import type { Platform } from '../platform/types.ts';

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
  /** To the main window, then every tool window, then every session viewer. */
  broadcastToRenderer<C extends PushChannel>(channel: C, payload: PushPayloads[C]): void;
}

export interface Paths {
  configHome: string;
  /** Shared with the backend. */
  appData: string;
  /** The backend's own settings; the host only reads there. */
  cnf: string;
  /** Where the push sockets lie. */
  runtime: string;
  installPrefix: string;
  /** The file of an app window's page, the app icon and other files that come with the client. */
  resource(...parts: string[]): string;
}

/** What the environment or the installation's settings file decides. */
export interface Settings {
  development: boolean;
  /** Sent as `X-Secret-Key`; null when the installation has none. */
  secret: string | null;
  appPort: number;
  webSite: string | null;
  externalLinks: Partial<Record<string, string>>;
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
  quit(): void;
  restart(): void;
}
