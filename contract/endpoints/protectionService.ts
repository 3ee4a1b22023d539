/** Shared by PC Scan and the protection rules: long lists are paged, and changes run as jobs. */

/** Numbers as strings. */
export type PageQuery = { offset: string; limit: string };

export interface Page<Entry> {
  entries: Entry[];
  /** The number of entries on all pages. */
  total: number;
  offset: number;
}

export interface JobOutcome {
  ok?: boolean;
  /** An error code, when `ok` is false. */
  error?: string;
}

/**
 * A pending job is polled by its id. Any other reply is final: either its `result` or the reply itself is the outcome.
 */
export interface BackendJobReply extends JobOutcome {
  pending?: boolean;
  jobId?: string;
  result?: JobOutcome;
}
