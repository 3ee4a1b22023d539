import { type CSSProperties, useId } from 'react';
import { type IconComponent, KeyholeIcon } from '../icons.ts';

interface TkEmblemProps {
  Icon?: IconComponent;
  size?: number;
}

/** A large icon with slowly rotating rings, for the start screen of a tool or an empty list. */
export function TkEmblem({ Icon = KeyholeIcon, size = 168 }: TkEmblemProps) {
  const gradientId = `tk-emblem-${useId().replace(/[^\w-]/g, '')}`;
  const style = { '--tk-emblem-size': `${size}px` } as CSSProperties;
  const arcRadius = size * 0.33;
  const arcLength = 2 * Math.PI * arcRadius;
  const box = { viewBox: `0 0 ${size} ${size}`, fill: 'none' };
  const centre = { cx: size / 2, cy: size / 2 };
  return (
    <span className="tk-emblem" style={style} aria-hidden="true">
      <span className="tk-emblem__glow" />
      <svg className="tk-emblem__orbit" {...box} aria-hidden="true">
        <circle {...centre} r={size * 0.45 - 0.5} strokeDasharray="2 6" />
      </svg>
      <span className="tk-emblem__ring" />
      <svg className="tk-emblem__arc" {...box} aria-hidden="true">
        <defs>
          <linearGradient id={gradientId} gradientUnits="userSpaceOnUse" x1="0" y1="0" x2={size} y2="0">
            <stop className="tk-emblem__stop-start" offset="0" />
            <stop className="tk-emblem__stop-end" offset="1" />
          </linearGradient>
        </defs>
        <circle
          {...centre}
          r={arcRadius}
          stroke={`url(#${gradientId})`}
          strokeDasharray={`${arcLength * 0.24} ${arcLength}`}
        />
      </svg>
      <span className="tk-emblem__core" />
      <Icon className="tk-emblem__icon" />
    </span>
  );
}
