/** What PC Scan and the protection rules have in common: long lists come in pages, and changes are jobs. */

/** Numbers as text. */
export type PageQuery = { offset: string; limit: string };

export interface Page<Entry> {
  entries: Entry[];
  /** How many there are on all pages. */
  total: number;
  offset: number;
}

export interface JobOutcome {
  ok?: boolean;
  /** A code, when `ok` is false. */
  error?: string;
}

/** A job that is pending is asked for again by its id. Any other answer is the end: its `result`, or it itself. */
export interface BackendJobReply extends JobOutcome {
  pending?: boolean;
  jobId?: string;
  result?: JobOutcome;
}
