import type { ReminderFrequency } from '../../../../contract/index.ts';
import type { KnownMalwareRun, LiveMalwareScan } from './malwareCheck.ts';
import type { RunProgress, ScoreHistoryEntry, SecurityReport } from './report.ts';

export interface SecurityCheckState {
  /** The saved report has been read. */
  loaded: boolean;
  /** The last check; null before the first. */
  report: SecurityReport | null;
  /** Oldest first. */
  history: readonly ScoreHistoryEntry[];
  /** Set while a check runs. */
  progress: RunProgress | null;
  /** When the last check of this page ended; 0 before the first. */
  finishedAt: number;
  /** The last check came to nothing. */
  runError: '' | 'failed';
  /** A check is wanted; the security page starts it. */
  pendingStart: boolean;
  malware: MalwareCheckState;
  /** A check looks for malware as well. */
  malwareAuto: boolean;
  reminders: SecurityReminderChoice;
  /** This desktop can show a reminder. */
  notificationsSupported: boolean;
}

export interface MalwareCheckState {
  /** Whether the scan service answers; null until it was asked. */
  available: boolean | null;
  /** The scan that is under way. */
  live: LiveMalwareScan | null;
  lastRun: KnownMalwareRun | null;
  /** The check's own scan is being called off. */
  skipping: boolean;
}

export interface SecurityReminderChoice {
  on: boolean;
  frequency: ReminderFrequency;
  /** The user has said whether to be reminded. */
  offered: boolean;
}

/** How the parts of the check share its state. */
export interface StateAccess {
  getState(): SecurityCheckState;
  change(changes: Partial<SecurityCheckState>): void;
}
