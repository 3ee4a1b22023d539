import { Fragment, type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { DeleteQuestion } from './DeleteQuestion.tsx';
import type { StoredEntry } from './storedEntry.ts';

interface EntryRowsProps<Entry> {
  entries: readonly Entry[];
  /** Renders a row. The row is hidden while the question whether to delete its entry replaces it. */
  row: (entry: Entry, askToDelete: () => void, isHidden: boolean) => ReactNode;
  question: (entry: Entry) => { question: string; hint?: string };
  deleteLabel: string;
  onDelete: (entry: Entry) => void;
}

export function EntryRows<Entry extends StoredEntry>(props: EntryRowsProps<Entry>) {
  const { entries, row, question, deleteLabel, onDelete } = props;
  const { t } = useTranslation();
  const [askedId, setAskedId] = useState<string>();
  return entries.map((entry) => {
    const isAsked = entry.id === askedId;
    return (
      <Fragment key={entry.id}>
        {row(entry, () => setAskedId(entry.id), isAsked)}
        {isAsked && (
          <DeleteQuestion
            {...question(entry)}
            cancelLabel={t('common.cancel')}
            deleteLabel={deleteLabel}
            onCancel={() => setAskedId(undefined)}
            onDelete={() => {
              setAskedId(undefined);
              onDelete(entry);
            }}
          />
        )}
      </Fragment>
    );
  });
}
