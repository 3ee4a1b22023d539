import { Fragment } from 'react';
import { useTranslation } from 'react-i18next';
import { comeIntoView } from '../../kit/comeIntoView.ts';
import { useStore } from '../../store.ts';
import type { RemoteDesktop } from './remoteDesktop.ts';
import type { RemoteDesktopState } from './remoteDesktopState.ts';

/** Technical details of the connection to the broker, for the support team. */
export function Diagnostics({ desktop }: { desktop: RemoteDesktop }) {
  const { t } = useTranslation();
  const { diagnostics, probe, sessionId } = useStore(desktop);
  if (!diagnostics) return null;
  const { brokerUrl, connected, deviceId, companyName, connectionAgeSec, detail } = diagnostics;
  const none = t('widgets.content.rdp.none');
  const lines = [
    [t('widgets.content.rdp.diagBroker'), brokerUrl || none],
    [t('widgets.content.rdp.diagConnected'), String(connected)],
    [t('widgets.content.rdp.diagDevice'), deviceId || none],
    [t('widgets.content.rdp.diagCompany'), companyName || none],
    ['session (backend)', probeText(probe)],
    ['session (this window)', sessionId || 'none'],
    connected && [t('widgets.content.rdp.diagRegisteredFor'), `${connectionAgeSec}s`],
    detail && [t('widgets.content.rdp.diagReason'), detail],
  ];
  return (
    <pre ref={comeIntoView} className="rdp-diagnostics" dir="ltr">
      {lines.map(
        (line) =>
          line && (
            <Fragment key={line[0]}>
              {line[0]}: <bdi>{line[1]}</bdi>
              {'\n'}
            </Fragment>
          ),
      )}
    </pre>
  );
}

function probeText(probe: RemoteDesktopState['probe']): string {
  if (!probe) return '(not read)';
  return probe.active ? [probe.sessionType || '?', probe.role || '?', probe.sessionId].join(' ') : 'none';
}
