import type { ReactNode } from 'react';
import type { IconComponent } from '../../kit/icons.ts';
import { classNames } from '../../kit/tones.ts';
import { TkRow } from '../../kit/tool/Rows.tsx';
import { concernRank } from './findings.ts';
import './findings.css';

interface FindingRowProps {
  concern: string;
  Icon: IconComponent;
  title: ReactNode;
  detail: ReactNode;
  /** Shown at the end of the row. */
  mark?: ReactNode;
  className?: string | false;
}

/** A finding, or something that a tool checks. */
export function FindingRow({ concern, Icon, title, detail, mark, className }: FindingRowProps) {
  const shown = concernRank(concern) < 0 ? 'info' : concern;
  const disc = (
    <span className="links-finding__disc" aria-hidden="true">
      <Icon />
    </span>
  );
  return (
    <TkRow
      className={classNames(`links-finding links-finding--${shown}`, className)}
      leading={disc}
      title={title}
      sub={detail}
      trailing={mark}
    />
  );
}
