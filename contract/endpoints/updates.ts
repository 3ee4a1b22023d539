export interface UpdateCalls {
  'GET /check_update': (sent: { query: { quick?: '1' } }) => { version: string };
  'GET /start_update': () => { status: string };
  'GET /cancel_update': () => {
    cancelled: boolean;
    canceled?: boolean;
    /** "too-late" when the download can no longer be cancelled. */
    status?: string;
  };
}
