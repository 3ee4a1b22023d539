import type { EndpointResponse } from '../../contract/index.ts';
import { callBackend } from '../backend/callBackend.ts';
import { endpointFailed } from '../backend/endpointFailed.ts';
import { recordOf, textOf } from '../fields.ts';
import { hasPageStorageRoom } from '../paths.ts';
import type { PageHandlers, Services } from '../services.ts';

/** Answers requests about the data that tools store. */
export function createToolEntryRequests({ backend, paths, settings, broadcastToRenderer }: Services) {
  /** Deletes a tool's data, and notifies its open windows only after that has succeeded. */
  async function clearWidgetData(toolId: unknown): Promise<boolean> {
    const widgetId = textOf(toolId).trim();
    if (!widgetId) return false;
    const call = callBackend(backend, 'DELETE /widgets/entries', { json: { widgetId } });
    const answer: Partial<EndpointResponse> = await call.catch((error) => ({ error }));
    // The backend returns the rest of the list. It may also refuse with the status of a success.
    if (endpointFailed(answer) || !Array.isArray(recordOf(answer.body)?.entries)) return false;
    broadcastToRenderer('widget-data-clear', { widgetId, ts: Date.now() });
    return true;
  }

  return {
    handlers: {
      requests: {
        'clear-widget-data': (_from, toolId) => clearWidgetData(toolId),
        // The browser writes asynchronously and does not report a full disk, so pages have to ask.
        'has-storage-room': () => hasPageStorageRoom(paths.configHome),
        'get-tool-pass-phrase': () => settings.toolPassPhrase ?? '',
      },
    } satisfies PageHandlers,
  };
}
