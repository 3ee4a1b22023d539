/** What the tools store; `widgetId` is the tool's id. */
export interface ToolEntryCalls {
  'GET /widgets/entries': (sent: { query: { widgetId: string } }) => { entries: unknown[] };
  /** Takes and answers the whole list. */
  'POST /widgets/entries': (sent: { json: { widgetId: string; entries: unknown[] } }) => { entries: unknown[] };
  'DELETE /widgets/entries': (sent: { json: { widgetId: string } }) => { entries: unknown[] };
}
