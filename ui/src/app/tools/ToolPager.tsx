import type { CSSProperties, ReactElement } from 'react';
import { useTranslation } from 'react-i18next';

interface ToolPagerProps {
  tiles: ReactElement[];
  perPage: number;
  page: number;
  onTurn: (page: number) => void;
}

/** The tools in a wide window, which shows one page of them at a time. */
export function ToolPager({ tiles, perPage, page, onTurn }: ToolPagerProps) {
  const { t } = useTranslation();
  const pages = Array.from({ length: Math.ceil(tiles.length / perPage) }, (_, index) =>
    tiles.slice(index * perPage, (index + 1) * perPage),
  );
  const last = pages.length - 1;
  const shown = Math.min(page, last);
  return (
    <div className="tools-pages">
      {shown > 0 && <ToolsPagerArrow previous label={t('tools.previousTools')} onClick={() => onTurn(shown - 1)} />}
      <div className="tools-pages__viewport">
        <div className="tools-pages__track" style={{ '--tools-page': shown } as CSSProperties}>
          {pages.map((content, index) => (
            <div
              key={content[0]?.key}
              className="tools-grid tools-pages__page"
              inert={index !== shown}
              aria-hidden={index !== shown}
            >
              {content}
            </div>
          ))}
        </div>
      </div>
      {shown < last && <ToolsPagerArrow label={t('tools.nextTools')} onClick={() => onTurn(shown + 1)} />}
    </div>
  );
}

function ToolsPagerArrow({
  previous = false,
  label,
  onClick,
}: {
  previous?: boolean;
  label: string;
  onClick: () => void;
}) {
  return (
    <button
      type="button"
      className={`tools-pages__arrow tools-pages__arrow--${previous ? 'previous' : 'next'}`}
      aria-label={label}
      title={label}
      onClick={onClick}
    >
      <svg viewBox="0 0 16 32" fill="none" stroke="currentColor" strokeWidth="2.2" aria-hidden="true">
        <path
          d={previous ? 'M12 4 4 16l8 12' : 'M4 4l8 12-8 12'}
          strokeLinecap="round"
          strokeLinejoin="round"
          vectorEffect="non-scaling-stroke"
        />
      </svg>
    </button>
  );
}
