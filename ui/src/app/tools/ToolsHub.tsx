import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { openExternalLink } from '../externalLinks.ts';
import { comeIntoView } from '../kit/comeIntoView.ts';
import { focusWhenLost } from '../kit/focusWhenLost.ts';
import { ChevronEndIcon, PinIcon, SecurityIcon, ShieldIcon, WarningIcon } from '../kit/icons.ts';
import { useWideLayout } from '../kit/media.ts';
import { UiPage, UiPageTitle } from '../kit/page/Page.tsx';
import { classNames } from '../kit/tones.ts';
import { shownError } from '../shownError.ts';
import { ToolPager } from './ToolPager.tsx';
import { ToolTile } from './ToolTile.tsx';
import type { ToolAccess } from './toolLocks.ts';
import { type ToolRegistryEntry, toolRegistry } from './toolRegistry.ts';
import { type ProtectionBanner, protectionBanner, type ToolSituation } from './toolStatus.ts';
import { usePinnedTools } from './usePinnedTools.ts';
import { useToolStatuses } from './useToolStatuses.ts';

const TOOLS_PER_PAGE = 8;

interface ToolsHubProps {
  access: ToolAccess;
  zivraBlocked: ToolSituation['zivraBlocked'];
  nameOf: (tool: ToolRegistryEntry) => string;
  onOpen: (toolId: string) => void;
}

/** The overview of all tools. */
export function ToolsHub({ access, zivraBlocked, nameOf, onOpen }: ToolsHubProps) {
  const { t } = useTranslation();
  const isWide = useWideLayout();
  const statuses = useToolStatuses();
  const [pageShown, setPageShown] = useState(0);
  const [tilesShown, setTilesShown] = useState(TOOLS_PER_PAGE);
  const [error, setError] = useState('');
  const pinned = usePinnedTools(setError);

  const open = (toolId: string) => {
    setError('');
    onOpen(toolId);
  };
  const openExtension = () => {
    setError('');
    openExternalLink('PASSWORD_VAULT_EXTENSION').catch((failure) =>
      setError(shownError(failure, t('widgets.errors.openExtensionFailed'))),
    );
  };
  const tiles = toolRegistry.map((tool, index) => (
    <ToolTile
      key={tool.id}
      // The link that loads more tools disappears with the last ones.
      ref={index === TOOLS_PER_PAGE && !isWide ? focusWhenLost : undefined}
      tool={tool}
      name={nameOf(tool)}
      situation={{ ...access, statuses, zivraBlocked }}
      isPinned={pinned.ids.includes(tool.id)}
      isPinChanging={pinned.isChanging}
      onTogglePin={() => pinned.toggle(tool.id)}
      onOpen={() => open(tool.id)}
      onOpenExtension={openExtension}
    />
  ));
  return (
    <UiPage className="tools-hub">
      <UiPageTitle title={t('tools.title')} subtitle={t('tools.subtitle')} />
      <ToolsBanner banner={protectionBanner(t, statuses)} onOpen={() => open('protection-rules')} />
      {isWide ? (
        <ToolPager tiles={tiles} perPage={TOOLS_PER_PAGE} page={pageShown} onTurn={setPageShown} />
      ) : (
        <>
          <div className="tools-grid">{tiles.slice(0, tilesShown)}</div>
          {tilesShown < tiles.length && (
            <button
              type="button"
              className="tools-hub__more"
              onClick={() => setTilesShown(tilesShown + TOOLS_PER_PAGE)}
            >
              {t('tools.loadMore')}
            </button>
          )}
        </>
      )}
      {error && (
        <p ref={comeIntoView} className="tools-hub__error" role="alert">
          {error}
        </p>
      )}
      <p className="tools-hub__hint">
        <PinIcon size={14} />
        {t('tools.pinHint')}
      </p>
    </UiPage>
  );
}

const BANNER_LOOKS = {
  protected: { Icon: SecurityIcon, className: 'tools-banner--well' },
  attention: { Icon: WarningIcon, className: 'tools-banner--warn' },
  unavailable: { Icon: ShieldIcon, className: '' },
};

function ToolsBanner({ banner, onOpen }: { banner: ProtectionBanner; onOpen: () => void }) {
  const { title, detail, state } = banner;
  const { Icon, className } = BANNER_LOOKS[state];
  return (
    <button type="button" className={classNames('tools-banner', className)} onClick={onOpen}>
      <span className="tools-banner__disc">
        <Icon size={20} />
      </span>
      <span className="tools-banner__copy">
        <strong>{title}</strong>
        <small>{detail}</small>
      </span>
      <ChevronEndIcon className="tools-banner__chevron" size={16} />
    </button>
  );
}
