import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { type IconComponent, RefreshIcon, SearchIcon } from '../../kit/icons.ts';
import { TkButton } from '../../kit/tool/Buttons.tsx';
import { TkNotice, TkSpinner } from '../../kit/tool/Messages.tsx';
import type { ToolEntries } from './useEntries.ts';
import './entries.css';

interface EntryListProps {
  status: ToolEntries<unknown>['status'];
  /** What went wrong last. */
  message: string;
  onDismiss: () => void;
  onRetry: () => void;
  isEmpty: boolean;
  words: { loading: string; failed: string; emptyTitle: string; emptyBody: string; noMatch: string };
  EmptyIcon: IconComponent;
  isFound: boolean;
  /** The rows. */
  children: ReactNode;
  toast: ReactNode;
}

/** The middle of a tool that keeps entries, whatever there is to show. */
export function EntryList(props: EntryListProps) {
  const { status, message, onDismiss, onRetry, isEmpty, words, EmptyIcon, isFound, children, toast } = props;
  const { t } = useTranslation();
  const content = () => {
    if (status === 'loading') {
      return (
        <div className="tk-empty" role="status">
          <TkSpinner size={18} />
          {words.loading}
        </div>
      );
    }
    if (status === 'failed') {
      return (
        <div className="tk-empty" role="alert">
          <p>{words.failed}</p>
          <TkButton icon={RefreshIcon} onClick={onRetry}>
            {t('common.tryAgain')}
          </TkButton>
        </div>
      );
    }
    if (isEmpty) {
      return (
        <div className="tk-empty">
          <EmptyIcon className="entries-empty__icon" size={40} />
          <strong>{words.emptyTitle}</strong>
          <p>{words.emptyBody}</p>
        </div>
      );
    }
    return isFound ? children : <p className="tk-empty">{words.noMatch}</p>;
  };
  return (
    <>
      <TkNotice onClose={onDismiss}>{message}</TkNotice>
      {content()}
      {toast}
    </>
  );
}

interface EntrySearchProps {
  label: string;
  query: string;
  onChange: (query: string) => void;
}

export const EntrySearch = ({ label, query, onChange }: EntrySearchProps) => (
  <label className="tk-search">
    <SearchIcon />
    <input
      type="search"
      aria-label={label}
      placeholder={label}
      autoComplete="off"
      spellCheck={false}
      value={query}
      onChange={({ target }) => onChange(target.value)}
    />
  </label>
);
