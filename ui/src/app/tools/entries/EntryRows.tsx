import { Fragment, type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { DeleteQuestion } from './DeleteQuestion.tsx';
import type { StoredEntry } from './storedEntry.ts';

interface EntryRowsProps<Entry> {
  entries: readonly Entry[];
  /** A row, with the function that asks whether to delete its entry; hidden while the question has its place. */
  row: (entry: Entry, askToDelete: () => void, isHidden: boolean) => ReactNode;
  question: (entry: Entry) => { question: string; hint?: string };
  deleteLabel: string;
  onDelete: (entry: Entry) => void;
}

export function EntryRows<Entry extends StoredEntry>(props: EntryRowsProps<Entry>) {
  const { entries, row, question, deleteLabel, onDelete } = props;
  const { t } = useTranslation();
  const [asked, setAsked] = useState<string>();
  return entries.map((entry) => {
    const isAsked = entry.id === asked;
    return (
      <Fragment key={entry.id}>
        {row(entry, () => setAsked(entry.id), isAsked)}
        {isAsked && (
          <DeleteQuestion
            {...question(entry)}
            cancelLabel={t('common.cancel')}
            deleteLabel={deleteLabel}
            onCancel={() => setAsked(undefined)}
            onDelete={() => {
              setAsked(undefined);
              onDelete(entry);
            }}
          />
        )}
      </Fragment>
    );
  });
}
