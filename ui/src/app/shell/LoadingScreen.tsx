import { lazy, type ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { BrandWordmark } from '../art/BrandWordmark.tsx';
import { LoadedPart } from '../kit/LoadedPart.tsx';
import { WindowControls } from '../kit/WindowControls.tsx';

// Loaded separately, because it takes the longest, and the text should appear before it.
const CircuitShieldEmblem = lazy(async () => ({
  default: (await import('../art/CircuitShieldEmblem.tsx')).CircuitShieldEmblem,
}));

/** Low, because the client is busy starting. */
const LOADING_EMBLEM_FPS = 30;
const DOTS = [0, 1, 2, 3, 4, 5, 6];

interface LoadingScreenProps {
  title?: string;
  description?: string;
  /** A button for screens that do not close by themselves. */
  action?: ReactNode;
  art?: 'dots' | 'shield';
}

export function LoadingScreen({ title, description = '', action, art = 'dots' }: LoadingScreenProps) {
  const { t } = useTranslation();
  return (
    <section className="loading-screen" data-window-drag>
      <header className="app-topbar loading-screen__bar">
        <WindowControls />
      </header>
      <BrandWordmark className="loading-screen__wordmark" />
      {art === 'shield' ? (
        <div className="loading-screen__shield">
          <LoadedPart>
            <CircuitShieldEmblem className="app-fade-in" maxFps={LOADING_EMBLEM_FPS} endless />
          </LoadedPart>
        </div>
      ) : (
        <span className="loading-screen__dots" aria-hidden="true">
          {DOTS.map((dot) => (
            <span key={dot} style={{ animationDelay: `${dot * 0.12}s` }} />
          ))}
        </span>
      )}
      <div className="loading-screen__text" role="status">
        <h1 className="loading-screen__title">{title || t('common.loading')}</h1>
        {description && <p className="loading-screen__description">{description}</p>}
      </div>
      {action}
    </section>
  );
}
