import type { DesktopWindow } from '../../platform/types.ts';
import { recordOf } from '../fields.ts';
import type { Services } from '../services.ts';
import { RENDER_PROBE } from './renderVerdict.ts';

const PROBE_DELAY_MS = 2500;

/** Logs a page's warnings and errors, and whether it has rendered. */
export function attachRendererDiagnostics({ log }: Pick<Services, 'log'>, window: DesktopWindow, label: string): void {
  window.on('console', ({ level, text, source, line }) => {
    if (level !== 'warning' && level !== 'error') return;
    const place = source ? ` (${source}:${line})` : '';
    log.logStartup(`${label}: console[${level === 'error' ? 'error' : 'warn'}] ${text}${place}`);
  });

  window.on('load-finished', () => {
    setTimeout(async () => {
      if (!window.destroyed) log.logStartup(`${label}: ${await describePage(window)}`);
    }, PROBE_DELAY_MS);
  });
}

async function describePage(window: DesktopWindow): Promise<string> {
  try {
    const probe = recordOf(await window.run(RENDER_PROBE));
    if (!probe) return 'probe returned nothing';
    if (probe.error) return `probe failed - ${probe.error}`;
    const { hash, rootChildren, sheets, lang, textLen, head } = probe;
    return `rendered route=${hash} rootChildren=${rootChildren} sheets=${sheets} lang=${lang} textLen=${textLen} first="${head}"`;
  } catch (error) {
    return `probe threw - ${error instanceof Error ? error.message : error}`;
  }
}
