import type { EndpointResponse } from '../../contract/index.ts';
import { callBackend } from '../backend/callBackend.ts';
import { endpointFailed } from '../backend/endpointFailed.ts';
import { textOf } from '../fields.ts';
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
    if (answer.ok === false || endpointFailed(answer)) return false;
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
