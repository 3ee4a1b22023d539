import { Fragment, type ReactNode, useDeferredValue, useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { AddIcon, LockIcon, PasswordVaultIcon } from '../../kit/icons.ts';
import type { MenuAction } from '../../kit/popover/ActionsMenu.tsx';
import { TkButton, TkExtensionPill, TkHeaderButton } from '../../kit/tool/Buttons.tsx';
import { TkHeader, TkTool } from '../../kit/tool/Frame.tsx';
import { useDocumentVisible } from '../../visibility.ts';
import { DeleteQuestion } from '../entries/DeleteQuestion.tsx';
import { EntryList, EntrySearch } from '../entries/EntryList.tsx';
import type { EntryToastMessage } from '../entries/EntryToast.tsx';
import { MoreActions } from '../entries/MoreActions.tsx';
import type { ToolEntries } from '../entries/useEntries.ts';
import { COPIED_SECONDS, copyPasswordWithAutoClear } from './copyPassword.ts';
import { VaultRow } from './VaultRow.tsx';
import { listVaultEntries, type VaultEntry, type VaultSort, vaultDisplayUrl } from './vaultEntry.ts';
import './vault.css';

interface VaultListProps {
  vault: ToolEntries<VaultEntry>;
  message: string;
  onMessage: (message: string) => void;
  actions: MenuAction[];
  toast: ReactNode;
  onToast: (toast: EntryToastMessage) => void;
  onBack: (() => void) | undefined;
  onAdd: () => void;
  onEdit: (entry: VaultEntry) => void;
  onDelete: (entry: VaultEntry) => void;
  onOpenExtension: () => void;
}

export function VaultList(props: VaultListProps) {
  const { vault, message, onMessage, actions, toast, onToast, onBack, onAdd, onEdit, onDelete, onOpenExtension } =
    props;
  const { entries, secrets } = vault;
  const { t } = useTranslation();
  const [query, setQuery] = useState('');
  const [sort, setSort] = useState<VaultSort>('recent');
  const [askedId, setAskedId] = useState('');
  const [shownIds, setShownIds] = useState<readonly string[]>([]);
  const wanted = useDeferredValue(query);
  const found = useMemo(() => listVaultEntries(t, entries, wanted, sort), [t, entries, wanted, sort]);

  // Whoever brings the window back may be somebody else.
  const isVisible = useDocumentVisible();
  useEffect(() => {
    if (!isVisible) setShownIds([]);
  }, [isVisible]);

  const withPassword = async (entry: VaultEntry, failure: string, use: (password: string) => unknown) => {
    onMessage('');
    try {
      await use(await secrets.open(entry.secret));
    } catch {
      onMessage(failure);
    }
  };
  const toggle = (entry: VaultEntry) => {
    const others = shownIds.filter((id) => id !== entry.id);
    if (others.length < shownIds.length) return setShownIds(others);
    return withPassword(entry, t('widgets.content.passwordVault.unableDecryptPassword'), () =>
      setShownIds((ids) => [...ids, entry.id]),
    );
  };
  const copy = (entry: VaultEntry) =>
    withPassword(entry, t('widgets.content.passwordVault.unableCopyPassword'), async (password) => {
      await copyPasswordWithAutoClear(password);
      onToast({ message: t('widgets.content.passwordVault.copiedClears', { seconds: COPIED_SECONDS }) });
    });

  const rows = found.map((entry) => {
    const isAsked = entry.id === askedId;
    return (
      <Fragment key={entry.id}>
        <VaultRow
          entry={entry}
          isHidden={isAsked}
          shown={shownIds.includes(entry.id) ? secrets.peek(entry.secret) : undefined}
          onOpen={() => onEdit(entry)}
          onToggle={() => void toggle(entry)}
          onCopy={() => void copy(entry)}
          onDelete={() => setAskedId(entry.id)}
        />
        {isAsked && (
          <DeleteQuestion
            question={t('widgets.content.passwordVault.deleteEntryQuestion', { name: vaultDisplayUrl(t, entry) })}
            cancelLabel={t('common.cancel')}
            deleteLabel={t('widgets.content.passwordVault.delete')}
            onCancel={() => setAskedId('')}
            onDelete={() => {
              setAskedId('');
              onDelete(entry);
            }}
          />
        )}
      </Fragment>
    );
  });

  return (
    <TkTool
      header={
        <TkHeader
          onBack={onBack}
          actions={
            <>
              <MoreActions label={t('widgets.content.passwordVault.moreActions')} actions={actions} />
              <TkHeaderButton
                icon={AddIcon}
                label={t('widgets.content.passwordVault.addPasswordTitle')}
                onClick={onAdd}
              />
            </>
          }
        />
      }
      toolbar={
        <div className="tk-toolbar">
          <EntrySearch label={t('widgets.content.passwordVault.searchPlaceholder')} query={query} onChange={setQuery} />
          <TkButton onClick={() => setSort(sort === 'recent' ? 'az' : 'recent')}>
            {sort === 'recent'
              ? t('widgets.content.passwordVault.sortRecent')
              : t('widgets.content.passwordVault.sortAz')}
          </TkButton>
        </div>
      }
      footer={
        <>
          <span className="tk-footer-note">
            <LockIcon />
            {t('widgets.content.passwordVault.encryptedCount', { count: entries.length })}
          </span>
          <TkExtensionPill label={t('tools.extension')} title={t('tools.extensionTitle')} onClick={onOpenExtension} />
        </>
      }
    >
      <EntryList
        status={vault.status}
        message={message}
        onDismiss={() => onMessage('')}
        onRetry={vault.reload}
        isEmpty={entries.length === 0}
        words={{
          loading: t('widgets.content.passwordVault.loadingVault'),
          failed: t('widgets.content.passwordVault.unableLoadEntries'),
          emptyTitle: t('widgets.content.passwordVault.noPasswordsTitle'),
          emptyBody: t('widgets.content.passwordVault.noPasswordsBody'),
          noMatch: t('widgets.content.passwordVault.noMatch', { query: query.trim() }),
        }}
        EmptyIcon={PasswordVaultIcon}
        rows={rows}
        toast={toast}
      />
    </TkTool>
  );
}
