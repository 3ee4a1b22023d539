import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { BrandWordmark } from '../art/BrandWordmark.tsx';
import { CircuitShieldEmblem } from '../art/CircuitShieldEmblem.tsx';
import { WindowControls } from './TopBar.tsx';

/** It moves while the client has other work to do. */
const LOADING_EMBLEM_FPS = 30;
const DOTS = [0, 1, 2, 3, 4, 5, 6];

interface LoadingScreenProps {
  title?: string;
  description?: string;
  /** A way out, for a screen that does not end by itself. */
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
        <CircuitShieldEmblem className="loading-screen__shield" maxFps={LOADING_EMBLEM_FPS} />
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
