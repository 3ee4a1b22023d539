import { useTranslation } from 'react-i18next';
import { DownloadIcon, type IconComponent, UploadIcon } from '../kit/icons.ts';
import { useStore } from '../store.ts';
import { useRoot } from '../useRoot.ts';
import { formatRate, formatSessionClock } from '../vpn/rates.ts';
import { NetworkDisc } from './NetworkDisc.tsx';

// These components read the live values themselves, so that the page does not re-render every second.

export function SessionClock() {
  const { sessionSeconds } = useStore(useRoot().network.live);
  return (
    <time className="network-clock__time" dir="ltr">
      {formatSessionClock(sessionSeconds)}
    </time>
  );
}

export function NetworkReadout() {
  const { t } = useTranslation();
  const { downloadBytesPerSec: down, uploadBytesPerSec: up } = useStore(useRoot().network.live).liveTraffic;
  return (
    <>
      <NetworkReadoutStat Icon={DownloadIcon} tone="down" title={t('network.speed.download')} rate={down} />
      <NetworkReadoutStat Icon={UploadIcon} tone="up" title={t('network.speed.upload')} rate={up} />
    </>
  );
}

interface NetworkReadoutStatProps {
  Icon: IconComponent;
  tone: 'down' | 'up';
  title: string;
  rate: number;
}

const NetworkReadoutStat = ({ Icon, tone, title, rate }: NetworkReadoutStatProps) => (
  <div className="network-readout">
    <NetworkDisc Icon={Icon} tone={tone} size={34} />
    <div>
      <p className="network-readout__title">{title}</p>
      <p className="network-readout__value" dir="ltr">
        {formatRate(rate)}
      </p>
    </div>
  </div>
);
