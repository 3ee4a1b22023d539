import type { BrowserOptions, ScaledBrowser } from '../platform/browser.ts';
import type { Launch } from '../platform/instanceLock.ts';
import type { PlatformOptions } from '../platform/platform.ts';
import type { Platform } from '../platform/types.ts';
import type { Application } from './paths.ts';

/** What the host stands on; a test runs several hosts in one process. */
export interface HostEnvironment {
  env: NodeJS.ProcessEnv;
  application: Application;
  launch: Launch;
  /** The same for every launch by one user. */
  guardName: string;
  /** False when the client runs already; that instance then hears of this launch. */
  acquireInstanceLock(socket: string, launch: Launch, onLaterLaunch: (launch: Launch) => void): Promise<boolean>;
  startBrowser(options: BrowserOptions): ScaledBrowser;
  openPlatform(options: PlatformOptions): Promise<Platform>;
  /** Starts the client again once this process has ended. */
  relaunch(): void;
  exit(code: number): void;
  /** For a client that cannot go on and has no window to say so. */
  tellFailure(reason: string): Promise<void>;
}
