/** How the backend's protection service answers, for the tools that talk to it. */
import type { AnswerTo, Endpoint } from '../../../../contract/index.ts';
import { type Clock, delay, systemClock } from '../clock.ts';
import { asRecord, fetchEndpointRecord } from '../requests.ts';
import { shownError } from '../shownError.ts';

const JOB_POLL_INTERVAL_MS = 500;
/** Long enough for an administrator's password. */
const JOB_DEADLINE_MS = 300_000;

export interface PagedEntries<Entry> {
  entries: Entry[];
  /** How many there are on all pages. */
  total: number;
  offset: number;
}

/** An entry comes as it was sent: any field of it may be missing. */
export type SentEntry<Entry> = Partial<Entry>;

export const readEntries = <Entry>(entries: unknown): SentEntry<Entry>[] =>
  Array.isArray(entries) ? entries.filter((entry) => asRecord(entry) !== null).map(withoutNulls<Entry>) : [];

/** What the backend has no value for may come as null, or not at all. */
const withoutNulls = <Entry>(entry: object) =>
  Object.fromEntries(Object.entries(entry).filter(([, value]) => value !== null)) as SentEntry<Entry>;

export const readPage = <Entry>(answer: Partial<Record<'entries' | 'total' | 'offset', unknown>>) => ({
  entries: readEntries<Entry>(answer.entries),
  total: Number(answer.total) || 0,
  offset: Number(answer.offset) || 0,
});

/** Lists are read and shown in pages of so many. */
export const LIST_PAGE_SIZE = 20;

export const pageQuery = (offset: number) => ({ offset: String(offset), limit: String(LIST_PAGE_SIZE) });

type JobEndpoint = Extract<Endpoint, `GET /widgets/${string}/job`>;
export type JobReply = AnswerTo<JobEndpoint>;

/** Waits for the job that the reply tells of, and gives its outcome. Throws the code of what went wrong. */
export async function awaitJob(endpoint: JobEndpoint, reply: JobReply, clock: Clock = systemClock) {
  const deadline = clock.now() + JOB_DEADLINE_MS;
  let current = reply;
  while (current.pending === true && current.jobId) {
    if (clock.now() > deadline) throw new Error('timed_out');
    await delay(JOB_POLL_INTERVAL_MS, clock);
    current = await fetchEndpointRecord(endpoint, { query: { id: String(current.jobId) } });
  }
  return requireSuccess('result' in current ? current.result : current);
}

/** An answer that says itself that nothing came of it is a failure, whatever its status. */
export function requireSuccess<Answer>(answer: Answer): Answer {
  const { ok, error } = asRecord(answer) ?? {};
  if (ok === false) throw new Error(String(error || 'empty_reply'));
  return answer;
}

/** Does the work; a failure is thrown in the words that `words` has for its code. */
export async function sayingWhy<Result>(words: (code: unknown) => string, work: () => Promise<Result>) {
  try {
    return await work();
  } catch (error) {
    throw new Error(words(shownError(error)));
  }
}
