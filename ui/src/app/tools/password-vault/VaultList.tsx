import { type ReactNode, useDeferredValue, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { AddIcon, LockIcon, PasswordVaultIcon } from '../../kit/icons.ts';
import type { MenuAction } from '../../kit/popover/ActionsMenu.tsx';
import { TkButton, TkExtensionPill, TkHeaderButton } from '../../kit/tool/Buttons.tsx';
import { TkHeader, TkTool } from '../../kit/tool/Frame.tsx';
import { EntryList, EntrySearch } from '../entries/EntryList.tsx';
import { MoreActions } from '../entries/MoreActions.tsx';
import type { ToolEntries } from '../entries/useEntries.ts';
import { VaultRows, type VaultRowsProps } from './VaultRows.tsx';
import { listVaultEntries, type VaultEntry, type VaultSort } from './vaultEntry.ts';

interface VaultListProps extends Omit<VaultRowsProps, 'found' | 'secrets'> {
  vault: ToolEntries<VaultEntry>;
  message: string;
  actions: MenuAction[];
  toast: ReactNode;
  onBack: (() => void) | undefined;
  onAdd: () => void;
  onOpenExtension: () => void;
}

export function VaultList(props: VaultListProps) {
  const { vault, message, onMessage, actions, toast, onToast, onBack, onAdd, onEdit, onDelete, onOpenExtension } =
    props;
  const { entries, secrets } = vault;
  const { t } = useTranslation();
  const [query, setQuery] = useState('');
  const [sort, setSort] = useState<VaultSort>('recent');
  const wanted = useDeferredValue(query);
  const found = useMemo(() => listVaultEntries(t, entries, wanted, sort), [t, entries, wanted, sort]);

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
            {vault.status === 'ready' && (
              <>
                <LockIcon />
                {t('widgets.content.passwordVault.encryptedCount', { count: entries.length })}
              </>
            )}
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
        isFound={found.length > 0}
        toast={toast}
      >
        <VaultRows
          found={found}
          secrets={secrets}
          onMessage={onMessage}
          onToast={onToast}
          onEdit={onEdit}
          onDelete={onDelete}
        />
      </EntryList>
    </TkTool>
  );
}
