/** Why the backend did not answer a request. Pages get errors as texts, and recognise these by their first words. */
const REASONS = { timeout: 'Python IPC timeout', reset: 'Python bridge reset', closed: 'Python bridge closed' };

export const UNANSWERED = {
  timeout: (ms: number) => `${REASONS.timeout} (${ms}ms)`,
  reset: (requestId: unknown) => `${REASONS.reset} before request ${requestId} completed`,
  closed: (requestId: unknown) => `${REASONS.closed} before request ${requestId} completed`,
};

/** Undefined for any other error. */
export const whyUnanswered = (error: string): keyof typeof REASONS | undefined =>
  (['timeout', 'reset', 'closed'] as const).find((reason) => error.includes(REASONS[reason]));
