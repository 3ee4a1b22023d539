import { useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { SearchIcon, SendIcon, UploadIcon } from '../kit/icons.ts';
import { UiCard } from '../kit/page/Card.tsx';
import { TkButton, TkTextButton } from '../kit/tool/Buttons.tsx';
import { TkChips } from '../kit/tool/Choices.tsx';
import { TkDrop } from '../kit/tool/Drop.tsx';
import { useStore } from '../store.ts';
import { counted } from '../tools/counted.ts';
import { canSubmit, type FilesRuntime, isTooLarge } from './filesRuntime.ts';
import { useIsolation } from './isolate.ts';
import { LongList } from './LongList.tsx';
import { RecipientListSkeleton, RecipientRow } from './RecipientRow.tsx';
import {
  directItems,
  driveItems,
  groupItems,
  groupRecipientSections,
  type RecipientFilter,
  type RecipientItem,
  recentRecipients,
  searchRecipients,
} from './recipientList.ts';
import { useTransferHistory } from './transferHistory.ts';

interface ComposerProps {
  files: FilesRuntime;
  onBrowse: () => void;
}

/** A file, and who gets it. */
export function Composer({ files, onBrowse }: ComposerProps) {
  const { t } = useTranslation();
  const isolate = useIsolation();
  const compose = useStore(files.compose);
  const recipients = useStore(files.recipients);
  const isConnected = useStore(files.isConnected);
  const history = useTransferHistory(useStore(files.historyAccountKey));
  const [search, setSearch] = useState('');
  const [filter, setFilter] = useState<RecipientFilter>('all');

  /** A list that changes under the user's hands shows from its start. */
  const listStart = useRef<HTMLDivElement>(null);
  const showStart = () => listStart.current?.scrollIntoView({ block: 'nearest' });

  const { sendMode, selectedFile, selectedUsers, selectedGroups } = compose;
  const { driveUsers, directUsers, groups } = recipients;
  const isDrive = sendMode === 'drive';
  const everybody = useMemo(
    () => (isDrive ? driveItems(driveUsers) : directItems(directUsers)),
    [isDrive, driveUsers, directUsers],
  );
  const allGroups = useMemo(() => groupItems(groups), [groups]);
  const recent = useMemo(() => recentRecipients(history, sendMode, everybody), [history, sendMode, everybody]);
  const isPreparing = !isConnected || recipients.loadingRecipients;

  const showsGroups = filter === 'groups' && groups.length > 0;
  const query = search.trim();
  const passes: Record<RecipientFilter, (item: RecipientItem) => boolean> = {
    all: () => true,
    groups: () => true,
    online: ({ direct }) => direct?.isDirectOnline === true,
    selected: ({ key }) => selectedUsers.has(key),
    recent: ({ key }) => recent.has(key),
  };
  const items = searchRecipients(showsGroups ? allGroups : everybody, query).filter(passes[filter]);
  const showsRecent = filter === 'recent' || (filter === 'all' && !query);
  const sections = showsGroups
    ? [{ id: 'groups', title: t('files.filter.groups'), items }]
    : groupRecipientSections(items, showsRecent ? recent : new Set(), t('files.filter.recent'));
  const allSelected = items.length > 0 && items.every(({ key }) => selectedUsers.has(key));

  const chips: { id: RecipientFilter; label: string; count: number }[] = [
    { id: 'all', label: t('files.filter.all'), count: everybody.length },
    isDrive
      ? { id: 'selected', label: t('files.filter.selected'), count: selectedUsers.size }
      : { id: 'online', label: t('files.filter.online'), count: everybody.filter(passes.online).length },
    { id: 'recent', label: t('files.filter.recent'), count: recent.size },
  ];
  if (isDrive && groups.length > 0) {
    chips.push({ id: 'groups', label: t('files.filter.groups'), count: groups.length });
  }

  const emptyText = () => {
    if (recipients.recipientsError) return recipients.recipientsError;
    if (query) {
      return t(showsGroups ? 'files.compose.noGroupMatches' : 'files.compose.noUserMatches', { query: isolate(query) });
    }
    if (filter === 'recent') return t(isDrive ? 'files.compose.noRecentDrive' : 'files.compose.noRecentDirect');
    if (filter === 'selected') return t('files.compose.noneSelected');
    if (filter === 'online') return t('files.compose.noneOnline');
    return t(isDrive ? 'files.compose.noUsers' : 'files.compose.noUsersNow');
  };

  const hint = () => {
    if (isPreparing) return t('files.hint.preparing');
    if (!selectedFile) return t('files.hint.addFile');
    if (!isDrive) {
      const chosen = everybody.find(({ key }) => selectedUsers.has(key));
      return chosen ? t('files.hint.to', { name: isolate(chosen.name) }) : t('files.hint.chooseOnline');
    }
    const users = selectedUsers.size > 0 && t('files.count.users', counted(selectedUsers.size));
    const chosenGroups = selectedGroups.size > 0 && t('files.count.groups', counted(selectedGroups.size));
    if (users && chosenGroups) return t('files.hint.usersAndGroups', { users, groups: chosenGroups });
    if (users) return t('files.hint.users', { users });
    return chosenGroups ? t('files.hint.groups', { groups: chosenGroups }) : t('files.hint.chooseDrive');
  };
  const status = isTooLarge(compose, recipients) ? t('files.notice.tooLarge') : compose.uploadStatus;
  const submitLabel = isDrive
    ? t(compose.uploading ? 'files.submit.uploading' : 'files.submit.upload')
    : t(compose.uploading ? 'files.submit.sending' : 'files.submit.send');

  return (
    <UiCard padding={0} className="files-composer">
      <div className="files-composer__scroll files-scroll">
        <TkDrop
          file={selectedFile}
          Icon={UploadIcon}
          title={t('files.field.drop')}
          hint={t('files.field.browse')}
          replaceLabel={t('files.field.replace')}
          removeLabel={t('files.field.remove')}
          onFiles={(_paths, [file]) => file && files.setSelectedFile(file)}
          onBrowse={onBrowse}
          onClear={() => files.setSelectedFile(null)}
        />
        <div className="files-composer__search">
          <label className="tk-search">
            <SearchIcon />
            <input
              value={search}
              placeholder={
                showsGroups
                  ? t('files.compose.searchGroups', counted(groups.length))
                  : t('files.compose.searchUsers', counted(everybody.length))
              }
              aria-label={t('files.compose.searchLabel')}
              autoComplete="off"
              spellCheck={false}
              disabled={isPreparing}
              onChange={({ target }) => {
                setSearch(target.value);
                showStart();
              }}
            />
          </label>
          {isDrive && !showsGroups && (
            <TkTextButton
              disabled={isPreparing || items.length === 0}
              onClick={() =>
                files.setDriveUsersSelected(
                  items.map(({ key }) => key),
                  !allSelected,
                )
              }
            >
              {t(allSelected ? 'files.compose.clearAll' : 'files.compose.selectAll')}
            </TkTextButton>
          )}
        </div>
        <div ref={listStart} className="files-composer__filter">
          <TkChips
            options={chips}
            value={filter}
            onChange={(id) => {
              setFilter(id);
              showStart();
            }}
            label={t('files.filter.recipientsLabel')}
          />
        </div>
        {isPreparing && <RecipientListSkeleton />}
        {!isPreparing && items.length === 0 && <p className="tk-empty">{emptyText()}</p>}
        {!isPreparing && items.length > 0 && (
          <LongList
            role={isDrive ? 'group' : 'radiogroup'}
            label={t(isDrive ? 'files.panel.recipients' : 'files.compose.recipient')}
            sections={sections}
            rowHeight={44}
          >
            {(item) => (
              <RecipientRow
                key={item.key}
                item={item}
                selected={(item.group ? selectedGroups : selectedUsers).has(item.key)}
                recent={!showsRecent && recent.has(item.key)}
                onSelect={() => {
                  if (item.group) files.toggleGroupSelection(item.key);
                  else if (item.direct) files.selectDirectRecipient(item.key);
                  else files.toggleUserSelection(item.key);
                }}
              />
            )}
          </LongList>
        )}
      </div>
      <footer className="files-composer__footer">
        <p role="status">{status || hint()}</p>
        <TkButton
          variant="primary"
          icon={isDrive ? UploadIcon : SendIcon}
          busy={compose.uploading}
          disabled={!isConnected || !canSubmit(compose, recipients)}
          onClick={() => void files.submit()}
        >
          {submitLabel}
        </TkButton>
      </footer>
    </UiCard>
  );
}
