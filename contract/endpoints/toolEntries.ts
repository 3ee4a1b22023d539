import type { BackendRecord } from '../backend.ts';

/** The data that tools store; `widgetId` is the tool's id. */
export interface ToolEntryCalls {
  'GET /widgets/entries': (sent: { query: { widgetId: string } }) => { entries: unknown[] };
  /** Replaces the whole list and returns it. */
  'POST /widgets/entries': (sent: { json: { widgetId: string; entries: unknown[] } }) => { entries: unknown[] };
  'DELETE /widgets/entries': (sent: { json: { widgetId: string } }) => { entries: unknown[] };
  /** Encrypts a text into a record that only the backend can decrypt, and only for the same tool. */
  'POST /widgets/crypto/encrypt': (sent: { json: { widgetId: string; plaintext: string } }) => {
    secret: BackendRecord;
  };
  'POST /widgets/crypto/decrypt': (sent: { json: { widgetId: string; secret: BackendRecord } }) => {
    plaintext: string;
  };
}
