import type { BackendRecord } from '../backend.ts';

/** What the tools store; `widgetId` is the tool's id. */
export interface ToolEntryCalls {
  'GET /widgets/entries': (sent: { query: { widgetId: string } }) => { entries: unknown[] };
  /** Takes and answers the whole list. */
  'POST /widgets/entries': (sent: { json: { widgetId: string; entries: unknown[] } }) => { entries: unknown[] };
  'DELETE /widgets/entries': (sent: { json: { widgetId: string } }) => { entries: unknown[] };
  /** Seals a text into a record that only the backend opens again, and only for the same tool. */
  'POST /widgets/crypto/encrypt': (sent: { json: { widgetId: string; plaintext: string } }) => {
    secret: BackendRecord;
  };
  'POST /widgets/crypto/decrypt': (sent: { json: { widgetId: string; secret: BackendRecord } }) => {
    plaintext: string;
  };
}
