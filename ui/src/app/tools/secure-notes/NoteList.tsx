import { type ReactNode, useDeferredValue, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { AddIcon, DeleteIcon, LockIcon, SecureNotesIcon } from '../../kit/icons.ts';
import { TkHeaderButton } from '../../kit/tool/Buttons.tsx';
import { TkHeader, TkTool } from '../../kit/tool/Frame.tsx';
import { EntryList, EntrySearch } from '../entries/EntryList.tsx';
import { MoreActions } from '../entries/MoreActions.tsx';
import type { ToolEntries } from '../entries/useEntries.ts';
import { NoteRows } from './NoteRows.tsx';
import { findNotes, type SecureNote } from './note.ts';
import { useOpenedNotes } from './useOpenedNotes.ts';

interface NoteListProps {
  kept: ToolEntries<SecureNote>;
  message: string;
  onMessage: (message: string) => void;
  toast: ReactNode;
  onBack: (() => void) | undefined;
  onAdd: () => void;
  onOpen: (note: SecureNote) => Promise<unknown>;
  onDelete: (note: SecureNote) => void;
  onDeleteAll: () => void;
}

export function NoteList(props: NoteListProps) {
  const { kept, message, onMessage, toast, onBack, onAdd, onOpen, onDelete, onDeleteAll } = props;
  const { entries: notes, secrets, status, reload } = kept;
  const { t } = useTranslation();
  const [query, setQuery] = useState('');
  const wanted = useDeferredValue(query);
  const texts = useOpenedNotes(notes, secrets);
  const found = useMemo(() => findNotes(notes, texts, wanted), [notes, texts, wanted]);

  const actions = [
    {
      id: 'delete',
      label: t('widgets.content.secureNotes.deleteAllNotes'),
      Icon: DeleteIcon,
      danger: true,
      disabled: notes.length === 0,
      run: onDeleteAll,
    },
  ];
  return (
    <TkTool
      header={
        <TkHeader
          onBack={onBack}
          actions={
            <>
              <MoreActions label={t('widgets.content.secureNotes.moreActions')} actions={actions} />
              <TkHeaderButton icon={AddIcon} label={t('widgets.content.secureNotes.addNoteTitle')} onClick={onAdd} />
            </>
          }
        />
      }
      toolbar={
        <EntrySearch label={t('widgets.content.secureNotes.searchPlaceholder')} query={query} onChange={setQuery} />
      }
      footer={
        status === 'ready' && (
          <span className="tk-footer-note">
            <LockIcon />
            {t('widgets.content.secureNotes.encryptedCount', { count: notes.length })}
          </span>
        )
      }
    >
      <EntryList
        status={status}
        message={message}
        onDismiss={() => onMessage('')}
        onRetry={reload}
        isEmpty={notes.length === 0}
        words={{
          loading: t('widgets.content.secureNotes.loadingNotes'),
          failed: t('widgets.content.secureNotes.unableLoad'),
          emptyTitle: t('widgets.content.secureNotes.noNotesTitle'),
          emptyBody: t('widgets.content.secureNotes.noNotesBody'),
          noMatch: t('widgets.content.secureNotes.noMatch', { query: query.trim() }),
        }}
        EmptyIcon={SecureNotesIcon}
        isFound={found.length > 0}
        toast={toast}
      >
        <NoteRows found={found} texts={texts} onOpen={onOpen} onDelete={onDelete} />
      </EntryList>
    </TkTool>
  );
}
