import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { BrandWordmark } from '../art/BrandWordmark.tsx';
import { paintFrames } from '../art/frames.ts';
import { openExternalLink } from '../externalLinks.ts';
import { ForwardIcon, MenuIcon } from '../kit/icons.ts';
import { usePrefersReducedMotion } from '../kit/media.ts';
import { useDocumentVisible } from '../visibility.ts';
import { drawPromoConstellation } from './constellation.ts';
import './sidePanel.css';

export const openSiteLink = (): void => void openExternalLink('HALVERCREST_SITE').catch(() => {});

/** What a link to the site says, and where it says that it leads. */
export function useSiteTexts(): { cta: string; hint: string } {
  const { t } = useTranslation();
  const webSite = globalThis.desktopBridge?.externalLinks?.HALVERCREST_SITE ?? 'Halvercrest';
  return { cta: t('settings.site.cta'), hint: t('settings.site.hint', { webSite }) };
}

/** The maker's site, as a little page of its own; a press opens it in the browser. */
export function SitePromo({ height }: { height: number }) {
  const { t, i18n } = useTranslation();
  const capitals = (text: string) => text.toLocaleUpperCase(i18n.language);
  const { cta, hint } = useSiteTexts();
  return (
    <button type="button" className="ox-promo" style={{ height }} aria-label={cta} title={hint} onClick={openSiteLink}>
      <span className="ox-promo__sky" aria-hidden="true">
        <PromoBackdrop />
      </span>
      <span className="ox-promo__bar" dir="ltr" aria-hidden="true">
        <BrandWordmark className="ox-promo__logo" />
        <MenuIcon className="ox-promo__menu" size={14} />
      </span>
      <span className="ox-promo__copy">
        <span className="ox-promo__kicker">{capitals(t('settings.site.kicker'))}</span>
        <span className="ox-promo__headline">{capitals(t('settings.site.headline'))}</span>
      </span>
      <span className="ox-promo__cta">
        {cta}
        <ForwardIcon size={14} />
      </span>
    </button>
  );
}

const BACKDROP_FPS = 30;

export function PromoBackdrop() {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [{ width, height }, setSize] = useState({ width: 0, height: 0 });
  const still = usePrefersReducedMotion();
  const visible = useDocumentVisible();

  useEffect(() => {
    if (!canvas.current || !globalThis.ResizeObserver) return;
    const observer = new ResizeObserver(([entry]) => entry && setSize(entry.contentRect));
    observer.observe(canvas.current);
    return () => observer.disconnect();
  }, []);

  useEffect(() => {
    const target = canvas.current;
    const context = target?.getContext('2d');
    if (!target || !context || !width || !height) return;
    const ratio = globalThis.devicePixelRatio || 1;
    target.width = Math.round(width * ratio);
    target.height = Math.round(height * ratio);
    context.scale(ratio, ratio);
    const draw = (seconds: number) => drawPromoConstellation(context, width, height, seconds);
    if (still) draw(0);
    else if (!visible) draw(performance.now() / 1000);
    else return paintFrames(draw, BACKDROP_FPS);
  }, [width, height, still, visible]);

  return <canvas ref={canvas} className="ox-promo__backdrop" />;
}
