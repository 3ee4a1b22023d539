import { useTranslation } from 'react-i18next';
import { DeleteIcon, NoteIcon } from '../../kit/icons.ts';
import { classNames } from '../../kit/tones.ts';
import { TkIconButton } from '../../kit/tool/Buttons.tsx';
import { TkAvatar, TkRow } from '../../kit/tool/Rows.tsx';
import { useMinuteClock } from '../../kit/useMinuteClock.ts';
import { EntryRows } from '../entries/EntryRows.tsx';
import { shortName } from '../entries/entryText.ts';
import { useWaiting } from '../entries/useWaiting.ts';
import { firstNonEmptyLine, type NoteTexts, noteDateText, noteName, type SecureNote } from './note.ts';

interface NoteRowsProps {
  found: SecureNote[];
  addedId: string | null;
  texts: NoteTexts;
  onOpen: (note: SecureNote) => Promise<unknown>;
  onDelete: (note: SecureNote) => void;
}

export function NoteRows({ found, addedId, texts, onOpen, onDelete }: NoteRowsProps) {
  const { t } = useTranslation();
  // A pinned window stays open overnight, and what was "Today" is then "Yesterday".
  useMinuteClock();
  return (
    <EntryRows
      entries={found}
      addedId={addedId}
      row={(note, askToDelete, isHidden) => (
        <NoteRow
          note={note}
          text={texts.get(note.id) ?? ''}
          isHidden={isHidden}
          onOpen={() => onOpen(note)}
          onDelete={askToDelete}
        />
      )}
      question={(note) => ({
        question: t('widgets.content.secureNotes.deleteNoteQuestion', {
          name: shortName(noteName(note, texts.get(note.id))),
        }),
        hint: t('widgets.content.secureNotes.deleteNoteHint'),
      })}
      deleteLabel={t('widgets.content.secureNotes.delete')}
      onDelete={onDelete}
    />
  );
}

interface NoteRowProps {
  note: SecureNote;
  text: string;
  isHidden: boolean;
  onOpen: () => Promise<unknown>;
  onDelete: () => void;
}

function NoteRow({ note, text, isHidden, onOpen, onDelete }: NoteRowProps) {
  const { t } = useTranslation();
  const waiting = useWaiting();
  const name = noteName(note, text);
  const preview = firstNonEmptyLine(text);
  return (
    <TkRow
      id={note.id}
      as="div"
      className={classNames('tk-row--card notes-row', isHidden && 'entry-row--hidden', waiting.className)}
      leading={<TkAvatar Icon={NoteIcon} />}
      title={
        <button type="button" className="tk-row__open">
          {name}
        </button>
      }
      detail={preview === name ? '' : preview}
      sub={noteDateText(t, note.updatedAt)}
      onClick={() => waiting.wait(onOpen())}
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
