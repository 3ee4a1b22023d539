import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { LongList } from '../../kit/LongList.tsx';
import { DeleteQuestion } from './DeleteQuestion.tsx';
import type { StoredEntry } from './storedEntry.ts';

interface EntryRowsProps<Entry> {
  entries: readonly Entry[];
  /** The new entry that the list has to scroll to. */
  addedId: string | null;
  /** Renders a row. The row is hidden while the question whether to delete its entry replaces it. */
  row: (entry: Entry, askToDelete: () => void, isHidden: boolean) => ReactNode;
  question: (entry: Entry) => { question: string; hint?: string };
  deleteLabel: string;
  onDelete: (entry: Entry) => void;
}

export function EntryRows<Entry extends StoredEntry & { id: string }>(props: EntryRowsProps<Entry>) {
  const { entries, addedId, row, question, deleteLabel, onDelete } = props;
  const { t } = useTranslation();
  const [askedId, setAskedId] = useState<string>();
  // The question takes the focus when it appears, so it must not appear again while the user searches or scrolls.
  if (askedId && !entries.some(({ id }) => id === askedId)) setAskedId(undefined);
  return (
    <LongList items={entries} keyOf={({ id }) => id} wantedKey={addedId ?? askedId ?? null}>
      {(entry) => {
        const isAsked = entry.id === askedId;
        return (
          <>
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
          </>
        );
      }}
    </LongList>
  );
}
