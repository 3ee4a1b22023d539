import { Fragment, memo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { DeleteIcon, NoteIcon } from '../../kit/icons.ts';
import { classNames } from '../../kit/tones.ts';
import { TkIconButton } from '../../kit/tool/Buttons.tsx';
import { TkAvatar, TkRow } from '../../kit/tool/Rows.tsx';
import { DeleteQuestion } from '../entries/DeleteQuestion.tsx';
import { useWaiting } from '../entries/useWaiting.ts';
import { firstNonEmptyLine, type NoteTexts, noteDateText, type SecureNote } from './note.ts';

interface NoteRowsProps {
  found: SecureNote[];
  texts: NoteTexts;
  onOpen: (note: SecureNote) => Promise<unknown>;
  onDelete: (note: SecureNote) => void;
}

/** A key that is typed into the search must not draw them all. */
export const NoteRows = memo(function NoteRows({ found, texts, onOpen, onDelete }: NoteRowsProps) {
  const { t } = useTranslation();
  const [askedId, setAskedId] = useState('');
  return found.map((note) => {
    const isAsked = note.id === askedId;
    return (
      <Fragment key={note.id}>
        <NoteRow
          note={note}
          text={texts.get(note.id) ?? ''}
          isHidden={isAsked}
          onOpen={() => onOpen(note)}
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
              onDelete(note);
            }}
          />
        )}
      </Fragment>
    );
  });
});

interface NoteRowProps {
  note: SecureNote;
  text: string;
  isHidden: boolean;
  onOpen: () => Promise<unknown>;
  onDelete: () => void;
}

function NoteRow({ note: { title, updatedAt }, text, isHidden, onOpen, onDelete }: NoteRowProps) {
  const { t } = useTranslation();
  const waiting = useWaiting();
  const preview = firstNonEmptyLine(text);
  return (
    <TkRow
      as="div"
      className={classNames('tk-row--card notes-row', isHidden && 'notes-row--hidden', waiting.className)}
      leading={<TkAvatar Icon={NoteIcon} />}
      title={
        <button type="button" className="tk-row__open">
          {title}
        </button>
      }
      detail={preview === title ? '' : preview}
      sub={noteDateText(t, updatedAt)}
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
