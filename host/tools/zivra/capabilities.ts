import type { ToolId, ToolReport } from '../../../contract/index.ts';
import type { DesktopWindow } from '../../../platform/types.ts';
import { callBackend } from '../../backend/callBackend.ts';
import { recordOf, textOf } from '../../fields.ts';
import type { PageHandlers, Services } from '../../services.ts';
import type { ZivraAccess } from './access.ts';

/** Tools to reload after an action. It never includes tools in which the user may be typing. */
const ZIVRA_AFFECTED_WIDGETS = new Map<string, ToolId[]>([
  ['protection.category_enable', ['protection-rules']],
  ['protection.category_disable', ['protection-rules']],
  ['protection.quarantine', ['protection-rules', 'pc-scan']],
  ['protection.quarantine_restore', ['protection-rules']],
  ['protection.quarantine_delete', ['protection-rules']],
  ['protection.untrust', ['protection-rules']],
  ['scan.quick_start', ['pc-scan']],
  ['scan.full_start', ['pc-scan']],
  ['scan.cancel', ['pc-scan']],
]);

/** Runs the actions that the assistant proposed and the user confirmed. */
export function createZivraCapabilities(
  { backend, log }: Pick<Services, 'backend' | 'log'>,
  access: Pick<ZivraAccess, 'status'>,
  toolWindows: { readonly windows: readonly { id: string; window: DesktopWindow }[] },
) {
  async function zivraRunCapability(request: unknown): Promise<ToolReport> {
    if (access.status !== 'granted') return { ok: false, error: 'access_disabled' };
    const { capability, args } = recordOf(request) ?? {};
    const name = textOf(capability);
    try {
      const reply = await callBackend(backend, 'zivra_run_capability', {
        capability: name,
        args: recordOf(args) ?? {},
      });
      if (reply.ok === true) refreshWidgetsAfterZivraAction(name);
      return reply;
    } catch (error) {
      log.devError(`The assistant's action "${name}" failed:`, error);
      return { ok: false, error: 'capability_failed' };
    }
  }

  function refreshWidgetsAfterZivraAction(capability: string): void {
    const affected: string[] = ZIVRA_AFFECTED_WIDGETS.get(capability) ?? [];
    for (const { id, window } of toolWindows.windows) if (affected.includes(id)) window.reload();
  }

  return {
    handlers: {
      requests: { 'zivra-run-capability': (_from, request) => zivraRunCapability(request) },
    } satisfies PageHandlers,
  };
}
