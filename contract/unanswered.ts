/** The errors of requests that the backend did not answer. They would not help users, so pages replace them. */
export const UNANSWERED = {
  timeout: (ms: number) => `Python IPC timeout (${ms}ms)`,
  reset: (requestId: unknown) => `Python bridge reset before request ${requestId} completed`,
  closed: (requestId: unknown) => `Python bridge closed before request ${requestId} completed`,
};

export const isUnanswered = (text: string): boolean => /python (bridge|ipc)/i.test(text);
