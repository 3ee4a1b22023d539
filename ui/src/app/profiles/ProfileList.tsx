import { useState } from 'react';
import { EmptyState } from '../kit/EmptyState.tsx';
import { AccountsIcon, AddIcon, DeleteIcon, MoreIcon, NetworkIcon, QrCodeIcon, SuccessIcon } from '../kit/icons.ts';
import { UiDisc } from '../kit/page/Marks.tsx';
import { UiPageTitle } from '../kit/page/Page.tsx';
import { ActionsMenu, type MenuAction } from '../kit/popover/ActionsMenu.tsx';
import { matchesSearch } from '../kit/search.ts';
import { classNames } from '../kit/tones.ts';
import { TkButton, TkIconButton } from '../kit/tool/Buttons.tsx';
import type { ProfileCard } from './profileCards.ts';

/** From this many on, a list is searched rather than read. */
const FILTER_ABOVE = 15;

interface ProfileListProps {
  cards: ProfileCard[];
  /** Something is changing that the profiles depend on. */
  busy: boolean;
  connected: boolean;
  onOpenAccounts: () => void;
  onAdd: () => void;
  onSelect: (card: ProfileCard) => void;
  onDelete: (card: ProfileCard) => void;
  onOpenQr: (card: ProfileCard) => void;
}

export function ProfileList(props: ProfileListProps) {
  const { cards, busy, connected, onOpenAccounts, onAdd, onSelect, onDelete, onOpenQr } = props;
  const [filter, setFilter] = useState('');
  const [menu, setMenu] = useState<{ card: ProfileCard; anchor: HTMLElement } | null>(null);
  const hasFilter = cards.length > FILTER_ABOVE;
  const shown = hasFilter ? cards.filter((card) => matchesSearch(searchText(card), filter)) : cards;

  const actionsOf = (card: ProfileCard): MenuAction[] => {
    const isInUse = card.isSelected && connected;
    const select = { id: 'select', label: 'Select Profile', Icon: SuccessIcon, run: () => onSelect(card) };
    const qr = { id: 'qr', label: 'Open QR Code', Icon: QrCodeIcon, run: () => onOpenQr(card) };
    return [
      ...(card.isSelected ? [] : [select]),
      ...(card.hasMfa ? [qr] : []),
      {
        id: 'delete',
        label: isInUse ? 'Disconnect To Delete' : 'Delete Profile',
        title: isInUse ? 'Disconnect before deleting this profile.' : 'Delete profile',
        Icon: DeleteIcon,
        danger: true,
        disabled: isInUse,
        run: () => onDelete(card),
      },
    ];
  };
  return (
    <>
      <UiPageTitle
        title="Network Access Profiles"
        action={
          <TkButton icon={AccountsIcon} onClick={onOpenAccounts}>
            Accounts
          </TkButton>
        }
      />
      {hasFilter && (
        <div className="profiles-filter">
          <input
            type="search"
            placeholder={`Filter ${cards.length} profiles`}
            aria-label="Filter profiles by name, account or gateway"
            autoComplete="off"
            spellCheck={false}
            value={filter}
            onChange={(event) => setFilter(event.target.value)}
            onKeyDown={(event) => {
              if (event.key !== 'Escape' || !filter) return;
              event.preventDefault();
              event.stopPropagation();
              setFilter('');
            }}
          />
          {shown.length < cards.length && (
            <span>
              {shown.length} of {cards.length}
            </span>
          )}
        </div>
      )}
      {shown.length === 0 && cards.length === 0 && (
        <EmptyState
          Icon={NetworkIcon}
          title="No profiles added yet"
          copy="Add a network access profile to start connecting."
        />
      )}
      {shown.length === 0 && cards.length > 0 && (
        <EmptyState
          Icon={NetworkIcon}
          title="No profile matches that filter"
          copy={`${cards.length} profiles are available. Clear the filter to see them.`}
        />
      )}
      {shown.length > 0 && (
        <ul className="profiles-grid" aria-label="Network access profiles">
          {shown.map((card) => (
            <li key={card.key} className={classNames('profile-card', card.isSelected && 'profile-card--selected')}>
              <UiDisc Icon={NetworkIcon} tone={card.isSelected ? 'cyan' : 'soft'} size={28} />
              <div className="profile-card__text">
                <strong title={card.displayName}>
                  {card.displayName}
                  {card.isDefault && ' (default)'}
                </strong>
                <span className="profile-card__email" title={card.email}>
                  {card.email}
                </span>
                {card.gatewayName && <span className="profile-card__route">{card.gatewayName}</span>}
                {card.server && <span className="profile-card__route">SERVER:&nbsp;{card.server}</span>}
              </div>
              <TkIconButton
                icon={MoreIcon}
                label={`Open actions for ${card.displayName}`}
                aria-haspopup="menu"
                disabled={busy}
                onClick={({ currentTarget: anchor }) => setMenu(menu?.anchor === anchor ? null : { card, anchor })}
              />
            </li>
          ))}
        </ul>
      )}
      <footer className="profiles-foot">
        <TkButton variant="primary" icon={AddIcon} aria-label="Add network access profile" onClick={onAdd} />
      </footer>
      {menu && !busy && (
        <ActionsMenu
          anchor={menu.anchor}
          label={`Open actions for ${menu.card.displayName}`}
          actions={actionsOf(menu.card)}
          onClose={() => setMenu(null)}
        />
      )}
    </>
  );
}

const searchText = ({ displayName, email, company, gatewayName, server, identity }: ProfileCard): string =>
  [displayName, email, company, gatewayName, server, identity.profile].join(' ');
