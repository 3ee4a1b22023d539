import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { counted } from '../../counted.ts';
import { PasswordVaultIcon } from '../../kit/icons.ts';
import type { MenuAction } from '../../kit/popover/ActionsMenu.tsx';
import { showStart } from '../../kit/scrollingPage.ts';
import { TkButton, TkExtensionPill } from '../../kit/tool/Buttons.tsx';
import { EntryList } from '../entries/EntryList.tsx';
import type { EntryScreen } from '../entries/useEntryScreen.ts';
import { VaultRows, type VaultRowsProps } from './VaultRows.tsx';
import { listVaultEntries, type VaultEntry, type VaultSort } from './vaultEntry.ts';

interface VaultListProps extends Pick<VaultRowsProps, 'onToast' | 'onEdit' | 'onDelete'> {
  screen: EntryScreen<VaultEntry>;
  actions: MenuAction[];
  onBack: (() => void) | undefined;
  onAdd: () => void;
  onOpenExtension: () => void;
}

export function VaultList(props: VaultListProps) {
  const { screen, actions, onToast, onBack, onAdd, onEdit, onDelete, onOpenExtension } = props;
  const { entries, secrets } = screen.kept;
  const { t } = useTranslation();
  const [query, setQuery] = useState('');
  const [sort, setSort] = useState<VaultSort>('recent');
  const found = useMemo(() => listVaultEntries(t, entries, query, sort), [t, entries, query, sort]);

  return (
    <EntryList
      screen={screen}
      words={{
        add: t('widgets.content.passwordVault.addPasswordTitle'),
        moreActions: t('widgets.content.passwordVault.moreActions'),
        deleteAll: t('widgets.content.passwordVault.deleteAllPasswords'),
        confirmDeleteAll: t('widgets.content.passwordVault.confirmDeleteAll'),
        delete: t('widgets.content.passwordVault.delete'),
        search: t('widgets.content.passwordVault.searchPlaceholder'),
        loading: t('widgets.content.passwordVault.loadingVault'),
        failed: t('widgets.content.passwordVault.unableLoadEntries'),
        emptyTitle: t('widgets.content.passwordVault.noPasswordsTitle'),
        emptyBody: t('widgets.content.passwordVault.noPasswordsBody'),
        noMatch: t('widgets.content.passwordVault.noMatch', { query: query.trim() }),
        count: t('widgets.content.passwordVault.encryptedCount', counted(entries.length)),
      }}
      EmptyIcon={PasswordVaultIcon}
      onBack={onBack}
      onAdd={onAdd}
      actions={actions}
      query={query}
      onQuery={setQuery}
      sorting={
        <TkButton
          onClick={() => {
            setSort(sort === 'recent' ? 'az' : 'recent');
            showStart();
          }}
        >
          {sort === 'recent'
            ? t('widgets.content.passwordVault.sortRecent')
            : t('widgets.content.passwordVault.sortAz')}
        </TkButton>
      }
      found={found}
      footer={
        <TkExtensionPill label={t('tools.extension')} title={t('tools.extensionTitle')} onClick={onOpenExtension} />
      }
    >
      <VaultRows
        entries={entries}
        found={found}
        addedId={screen.addedId}
        secrets={secrets}
        onMessage={screen.setMessage}
        onToast={onToast}
        onEdit={onEdit}
        onDelete={onDelete}
      />
    </EntryList>
  );
}
