import { useTranslation } from 'react-i18next';
import type { TextKey } from '../i18n.ts';
import { ChevronEndIcon, ChevronStartIcon } from '../kit/icons.ts';

export const NETWORK_CAROUSEL_VIEWS = ['main', 'speed', 'settings', 'logs'] as const;
export const NETWORK_SIDE_VIEWS = ['speed', 'settings', 'logs'] as const;
export type NetworkView = (typeof NETWORK_CAROUSEL_VIEWS)[number];

const VIEW_ARROW_TEXT: Record<NetworkView, TextKey> = {
  main: 'common.back',
  speed: 'shell.network.goToSpeed',
  settings: 'shell.network.goToSettings',
  logs: 'shell.network.goToLogs',
};

interface NetworkViewArrowsProps {
  views: readonly NetworkView[];
  current: NetworkView;
  onGo: (view: NetworkView) => void;
}

/** The buttons for the previous and the next view. */
export function NetworkViewArrows({ views, current, onGo }: NetworkViewArrowsProps) {
  const { t } = useTranslation();
  const at = Math.max(0, views.indexOf(current));
  const previous = views[at - 1];
  const next = views[at + 1];
  return (
    <>
      {previous && (
        <button
          type="button"
          className="network-arrow network-arrow--back"
          aria-label={t('common.back')}
          title={t('common.back')}
          onClick={() => onGo(previous)}
        >
          <ChevronStartIcon size={18} />
        </button>
      )}
      {next && (
        <button
          type="button"
          className="network-arrow network-arrow--forward"
          aria-label={t(VIEW_ARROW_TEXT[next])}
          title={t(VIEW_ARROW_TEXT[next])}
          onClick={() => onGo(next)}
        >
          <ChevronEndIcon size={18} />
        </button>
      )}
    </>
  );
}
