import { t } from 'i18next';
import type { ExternalLink } from '../../../contract/index.ts';
import { bridgeFunction } from './bridge.ts';

/** Opens one of the web addresses from the installation's settings. Errors can be shown to the user. */
export async function openExternalLink(link: ExternalLink): Promise<true> {
  const address = globalThis.desktopBridge?.externalLinks?.[link]?.trim();
  if (!address) throw new Error(t('settings.errors.externalLinkMissing'));
  const open = bridgeFunction('openUrlExternal', 'The external browser bridge is unavailable.');
  if (!(await open(address))) throw new Error(t('settings.errors.externalLinkFailed'));
  return true;
}
