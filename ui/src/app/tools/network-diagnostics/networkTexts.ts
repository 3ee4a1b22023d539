import type { TFunction } from 'i18next';
import { type NetworkTestId, type NetworkTestResult, TESTS_WITHOUT_SITE } from '../../../../../contract/index.ts';
import { quoted } from '../findings/quoted.ts';
import type { NetworkStep } from './networkRun.ts';

/** Describes the result of a finished test. */
export function networkTestDetail(t: TFunction, id: NetworkTestId, result: NetworkTestResult): string {
  const { status, ms = 0 } = result;
  const site = quoted(result.site ?? '');
  const host = quoted(result.host ?? '');
  // A test that could not be carried out has no other fields.
  if (status === 'info' && Object.keys(result).length === 1) return t('netDiag.detail.untested');
  switch (id) {
    case 'connection':
      return connectionDetail(t, result);
    case 'lookups':
      if (status === 'failed') return t('netDiag.detail.lookupFailed');
      return status === 'warning' ? t('netDiag.detail.lookupSlow', { ms }) : t('netDiag.detail.lookupFast', { ms });
    case 'honestAnswers':
      return status === 'warning' ? t('netDiag.detail.inventsAnswers') : t('netDiag.detail.honest');
    case 'roundTrip': {
      if (status === 'failed') return t('netDiag.detail.unreachable', { site });
      const words = { ms, steadiness: result.steady ? t('netDiag.detail.steady') : t('netDiag.detail.unsteady') };
      if (status === 'warning') return t('netDiag.detail.roundTripSlow', words);
      return status === 'notice' ? t('netDiag.detail.roundTripOk', words) : t('netDiag.detail.roundTripFast', words);
    }
    case 'secureConnections':
      if (status === 'passed') return t('netDiag.detail.secureOk', { version: quoted(result.version || 'TLS'), site });
      return result.reached ? t('netDiag.detail.intercepted') : t('netDiag.detail.secureFailed', { site });
    case 'plainTraffic':
      if (result.untested) return t('netDiag.detail.untested');
      if (status === 'passed') return t('netDiag.detail.untouched');
      return result.redirectedTo
        ? t('netDiag.detail.redirected', { host: quoted(result.redirectedTo) })
        : t('netDiag.detail.replaced');
    case 'proxy':
      if (result.unknown) return t('netDiag.detail.proxyUnknown');
      if (status === 'passed') return t('netDiag.detail.noProxy');
      return `${t('netDiag.detail.proxySet', { server: quoted(result.server ?? '') })} ${t('netDiag.detail.proxyWarning')}`;
    case 'server':
      if (!result.host) return '';
      return status === 'passed'
        ? t('netDiag.detail.serverOk', { host, ms })
        : t('netDiag.detail.serverDown', { host });
  }
}

function connectionDetail(t: TFunction, { offline, link, family, vpn }: NetworkTestResult): string {
  if (offline) return t('netDiag.detail.offline');
  const facts = [t(`netDiag.link.${link ?? 'connected'}`), t(`netDiag.family.${family ?? 'ipv4'}`)];
  if (vpn) facts.push(t('netDiag.detail.throughVpn'));
  return facts.join(' · ');
}

export type NetworkVerdict = 'failed' | 'warning' | 'notice' | 'passed';

/** The result of all tests together. Null if they could not tell whether the connection works. */
export function networkVerdict(steps: readonly NetworkStep[]): NetworkVerdict | null {
  const worst = (['failed', 'warning', 'notice'] as const).find((status) =>
    steps.some(({ result }) => result?.status === status),
  );
  const isWell = steps.some(({ id, result }) => result?.status === 'passed' && !TESTS_WITHOUT_SITE.includes(id));
  return worst ?? (isWell ? 'passed' : null);
}
