import { statfs } from 'node:fs/promises';
import type { EndpointResponse } from '../../contract/index.ts';
import { callBackend } from '../backend/callBackend.ts';
import { textOf } from '../fields.ts';
import { pageStorageDir } from '../paths.ts';
import { endpointFailed } from '../requests/vpnCommand.ts';
import type { PageHandlers, Services } from '../services.ts';

/** The browser writes in its own time, and says nothing when the disk is full. */
const LEAST_ROOM_BYTES = 32 * 1024 * 1024;

/** What the pages of the tools ask about their entries. */
export function createToolEntryRequests({ backend, paths, settings, broadcastToRenderer }: Services) {
  /** Deletes what a tool has stored, and tells its open screens only once that is really gone. */
  async function clearWidgetData(toolId: unknown): Promise<boolean> {
    const widgetId = textOf(toolId).trim();
    if (!widgetId) return false;
    const call = callBackend(backend, 'DELETE /widgets/entries', { json: { widgetId } });
    const answer: Partial<EndpointResponse> = await call.catch((error) => ({ error }));
    if (answer.ok === false || endpointFailed(answer)) return false;
    broadcastToRenderer('widget-data-clear', { widgetId, ts: Date.now() });
    return true;
  }

  async function hasStorageRoom(): Promise<boolean> {
    // A disk that does not say counts as one with room.
    const disk = await statfs(pageStorageDir(paths.configHome)).catch(() => null);
    return !disk || disk.bavail * disk.bsize >= LEAST_ROOM_BYTES;
  }

  return {
    handlers: {
      requests: {
        'clear-widget-data': (_from, toolId) => clearWidgetData(toolId),
        'has-storage-room': hasStorageRoom,
        'get-tool-pass-phrase': () => settings.toolPassPhrase ?? '',
      },
    } satisfies PageHandlers,
  };
}
