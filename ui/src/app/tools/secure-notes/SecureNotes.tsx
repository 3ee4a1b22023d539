import { Fragment, useDeferredValue, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { AddIcon, DeleteIcon, LockIcon, NoteIcon, SecureNotesIcon } from '../../kit/icons.ts';
import { classNames } from '../../kit/tones.ts';
import { TkHeaderButton, TkIconButton } from '../../kit/tool/Buttons.tsx';
import { TkHeader, TkTool } from '../../kit/tool/Frame.tsx';
import { TkAvatar, TkRow } from '../../kit/tool/Rows.tsx';
import type { ToolScreenProps } from '../../kit/tool/ToolContext.ts';
import { ViewStack } from '../../kit/ViewStack.tsx';
import { DeleteAllDialog } from '../entries/DeleteAllDialog.tsx';
import { DeleteQuestion } from '../entries/DeleteQuestion.tsx';
import { EntryList, EntrySearch } from '../entries/EntryList.tsx';
import { MoreActions } from '../entries/MoreActions.tsx';
import { useEntryScreen } from '../entries/useEntryScreen.ts';
import { NoteEditor } from './NoteEditor.tsx';
import {
  editNoteForm,
  firstNonEmptyLine,
  type NoteForm,
  newNoteForm,
  noteDateText,
  type SecureNote,
  validNotes,
} from './note.ts';
import { useOpenedNotes } from './useOpenedNotes.ts';

/** Short private texts, each sealed by itself. */
export default function SecureNotes({ onBack }: ToolScreenProps) {
  const { t } = useTranslation();
  const screen = useEntryScreen<SecureNote, NoteForm>('secure-notes', validNotes, {
    undo: t('widgets.content.secureNotes.undo'),
    unableToSave: t('widgets.content.secureNotes.unableSave'),
  });
  const { kept, draft, form, setForm, message, setMessage, toast } = screen;
  const { entries: notes, store, secrets, status, reload } = kept;
  const [query, setQuery] = useState('');
  const [askedId, setAskedId] = useState('');
  const [asksToDeleteAll, setAsksToDeleteAll] = useState(false);
  useOpenedNotes(notes, secrets);

  const wanted = useDeferredValue(query).trim().toLowerCase();
  const found = notes.filter(({ title, secret }) =>
    [title, secrets.peek(secret) ?? ''].some((text) => text.toLowerCase().includes(wanted)),
  );
  const open = async (note: SecureNote) => {
    setMessage('');
    try {
      setForm(editNoteForm(note, await secrets.open(note.secret)));
    } catch {
      setMessage(t('widgets.content.secureNotes.unableOpen'));
    }
  };
  const remove = (note: SecureNote) =>
    screen.remove(note, t('widgets.content.secureNotes.deletedNote', { name: note.title }));

  const rows = found.map((note) => {
    const isAsked = note.id === askedId;
    return (
      <Fragment key={note.id}>
        <NoteRow
          note={note}
          text={secrets.peek(note.secret) ?? ''}
          isHidden={isAsked}
          onOpen={() => void open(note)}
          onDelete={() => setAskedId(note.id)}
        />
        {isAsked && (
          <DeleteQuestion
            question={t('widgets.content.secureNotes.deleteNoteQuestion', { name: note.title })}
            hint={t('widgets.content.secureNotes.deleteNoteHint')}
            cancelLabel={t('common.cancel')}
            deleteLabel={t('widgets.content.secureNotes.delete')}
            onCancel={() => setAskedId('')}
            onDelete={() => {
              setAskedId('');
              remove(note);
            }}
          />
        )}
      </Fragment>
    );
  });
  const actions = [
    {
      id: 'delete',
      label: t('widgets.content.secureNotes.deleteAllNotes'),
      Icon: DeleteIcon,
      danger: true,
      disabled: notes.length === 0,
      run: () => setAsksToDeleteAll(true),
    },
  ];

  return (
    <ViewStack
      top={
        form && (
          <NoteEditor
            start={form}
            draft={draft}
            store={store}
            secrets={secrets}
            onClose={() => setForm(null)}
            onDelete={remove}
          />
        )
      }
    >
      <TkTool
        header={
          <TkHeader
            onBack={onBack}
            actions={
              <>
                <MoreActions label={t('widgets.content.secureNotes.moreActions')} actions={actions} />
                <TkHeaderButton
                  icon={AddIcon}
                  label={t('widgets.content.secureNotes.addNoteTitle')}
                  onClick={() => setForm(newNoteForm)}
                />
              </>
            }
          />
        }
        toolbar={
          <EntrySearch label={t('widgets.content.secureNotes.searchPlaceholder')} query={query} onChange={setQuery} />
        }
        footer={
          <span className="tk-footer-note">
            <LockIcon />
            {t('widgets.content.secureNotes.encryptedCount', { count: notes.length })}
          </span>
        }
      >
        <EntryList
          status={status}
          message={message}
          onDismiss={() => setMessage('')}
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
          rows={rows}
          toast={toast}
        />
      </TkTool>
      {asksToDeleteAll && (
        <DeleteAllDialog
          store={store}
          title={t('widgets.content.secureNotes.deleteAllNotes')}
          question={t('widgets.content.secureNotes.confirmDeleteAll')}
          deleteLabel={t('widgets.content.secureNotes.delete')}
          onClose={() => setAsksToDeleteAll(false)}
        />
      )}
    </ViewStack>
  );
}

interface NoteRowProps {
  note: SecureNote;
  text: string;
  isHidden: boolean;
  onOpen: () => void;
  onDelete: () => void;
}

function NoteRow({ note: { title, updatedAt }, text, isHidden, onOpen, onDelete }: NoteRowProps) {
  const { t } = useTranslation();
  const preview = firstNonEmptyLine(text);
  return (
    <TkRow
      as="div"
      className={classNames('tk-row--card notes-row', isHidden && 'notes-row--hidden')}
      leading={<TkAvatar Icon={NoteIcon} />}
      title={
        <button type="button" className="tk-row__open">
          {title}
        </button>
      }
      detail={preview === title ? '' : preview}
      sub={noteDateText(t, updatedAt)}
      onClick={onOpen}
      trailing={
        <TkIconButton
          icon={DeleteIcon}
          label={t('widgets.content.secureNotes.removeNoteTitle')}
          danger
          onClick={(event) => {
            event.stopPropagation();
            onDelete();
          }}
        />
      }
    />
  );
}
