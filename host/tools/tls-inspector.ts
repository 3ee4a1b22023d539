import { inspectTls } from '../../tools/tls-inspector/inspectTls.ts';
import { parseTarget } from '../../tools/tls-inspector/parseTarget.ts';
import { textOf } from '../fields.ts';
import type { PageHandlers } from '../services.ts';

/** Inspects certificates for the TLS inspector. */
export function createTlsInspection() {
  return {
    handlers: {
      requests: {
        'tools-inspect-tls': async (_from, site: unknown) => {
          const target = parseTarget(textOf(site));
          return target ? inspectTls(target.host, target.port) : { ok: false, failure: 'badInput' };
        },
      },
    } satisfies PageHandlers,
  };
}
