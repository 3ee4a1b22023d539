import { useId } from 'react';
import { CheckIcon, FileIcon, SuccessIcon, TransferIcon, UserIcon, WarningIcon } from '../kit/icons.ts';
import { LongList } from '../kit/LongList.tsx';
import { UiCard } from '../kit/page/Card.tsx';
import { UiDisc } from '../kit/page/Marks.tsx';
import { toneClass } from '../kit/tones.ts';
import { TkButton } from '../kit/tool/Buttons.tsx';
import { TkProgress, TkSpinner } from '../kit/tool/Messages.tsx';
import { formatPercent } from '../numbers.ts';

const TONES = {
  active: { tone: 'cyan', Icon: TransferIcon },
  success: { tone: 'green', Icon: SuccessIcon },
  problem: { tone: 'red', Icon: WarningIcon },
};
type PanelTone = keyof typeof TONES;

interface PanelItem {
  key: string;
  /** The item is a person instead of a file. */
  isUser?: boolean;
  label: string;
  percent: number;
  state: string;
}

export interface PanelAction {
  label: string;
  primary?: boolean;
  /** The button was pressed, and its action is still running. */
  busy?: boolean;
  onClick?: () => void;
}

export interface TransferPanelProps {
  tone: PanelTone;
  busy?: boolean;
  title: string;
  /** Null if it is unknown. */
  percent?: number | null;
  status: string;
  note?: string;
  itemsTitle?: string;
  items?: PanelItem[];
  footer?: string;
  actions: PanelAction[];
}

/** Shows the state of one transfer. */
export function TransferPanel(props: TransferPanelProps) {
  const { tone, busy = false, title, percent = null, status, note, itemsTitle, items = [], footer, actions } = props;
  const titleId = useId();
  const { Icon, tone: colour } = TONES[tone];
  return (
    <UiCard role="region" className={`files-panel ${toneClass(colour)}`} aria-labelledby={titleId}>
      <header className="files-panel__head">
        <UiDisc Icon={busy ? TkSpinner : Icon} tone={colour} glows={false} />
        <h2 id={titleId}>{title}</h2>
        {percent !== null && <span className="files-panel__percent q-tinted">{formatPercent(percent)}</span>}
      </header>
      {(busy || percent !== null) && <TkProgress percent={percent} />}
      <div className="files-panel__words" role="status">
        <p>{status}</p>
        {note && <p className="files-panel__note">{note}</p>}
      </div>
      {items.length > 0 && (
        <>
          <h3 className="files-panel__label">{itemsTitle}</h3>
          <LongList label={itemsTitle ?? ''} items={items} keyOf={({ key }) => key}>
            {(item) => <TransferPanelItem item={item} done={tone === 'success'} />}
          </LongList>
        </>
      )}
      <footer className="files-panel__footer">
        <span title={footer}>{footer}</span>
        <div className="tk-footer-actions">
          {actions.map(({ label, primary, ...button }) => (
            <TkButton key={label} variant={primary ? 'primary' : 'secondary'} {...button}>
              {label}
            </TkButton>
          ))}
        </div>
      </footer>
    </UiCard>
  );
}

function TransferPanelItem({ item, done }: { item: PanelItem; done: boolean }) {
  const Icon = item.isUser ? UserIcon : FileIcon;
  return (
    <div className="files-panel__item">
      <Icon size={16} />
      <span className="files-panel__item-copy">
        <span title={item.label}>{item.label}</span>
        <TkProgress percent={item.percent} />
      </span>
      <span className="files-panel__state q-tinted">
        {done && <CheckIcon size={14} />}
        {item.state}
      </span>
    </div>
  );
}
