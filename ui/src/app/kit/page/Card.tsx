import type { ComponentProps, CSSProperties } from 'react';
import { classNames } from '../tones.ts';

interface UiCardProps extends ComponentProps<'div'> {
  /** In pixels, like `radius`. */
  padding?: number;
  radius?: number;
}

export function UiCard({ padding = 14, radius = 16, className, style, ...card }: UiCardProps) {
  const sizes = { '--q-card-padding': `${padding}px`, '--q-card-radius': `${radius}px` } as CSSProperties;
  return <div {...card} className={classNames('q-card', className)} style={{ ...sizes, ...style }} />;
}

/** A thin line between rows. With an inset of 56, it starts after the icons of the rows. */
export function UiDivider({ inset = 0 }: { inset?: number }) {
  const style = { '--q-divider-inset': `${inset}px` } as CSSProperties;
  return <div className="q-divider" style={style} aria-hidden="true" />;
}

export function UiStatTile({ title, value }: { title: string; value: string | number }) {
  return (
    <div className="q-stat-tile">
      <span className="q-stat-tile__title">{title}</span>
      <span className="q-stat-tile__value">{value}</span>
    </div>
  );
}
