import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { hasAccount } from '../accounts/accountList.ts';
import { AccountsIcon, CompanyDriveIcon, HistoryIcon } from '../kit/icons.ts';
import { useWideLayout } from '../kit/media.ts';
import { UiPageTitle } from '../kit/page/Page.tsx';
import { classNames } from '../kit/tones.ts';
import { TkTextButton } from '../kit/tool/Buttons.tsx';
import { TkSpinner } from '../kit/tool/Messages.tsx';
import { ViewStack } from '../kit/ViewStack.tsx';
import { byteUnit, formatDecimals } from '../numbers.ts';
import { useStore } from '../store.ts';
import { useRoot } from '../useRoot.ts';
import { FilesLockedPanel } from './FilesLockedPanel.tsx';
import type { FilesRuntime } from './filesRuntime.ts';
import { useIsolation } from './isolate.ts';
import { SendArea } from './SendArea.tsx';
import { type HistoryFilter, TransferHistoryList } from './TransferHistoryList.tsx';
import type { DriveDetails } from './transferRequests.ts';
import './files.css';

/** Sends files to colleagues, and shows the history of transfers. */
export default function FilesPage() {
  const { accounts, files, openAccounts, selectPage } = useRoot();
  const { t } = useTranslation();
  const runtime = useStore(files);
  const isEnrolled = useStore(accounts, hasAccount);
  if (isEnrolled) return runtime && <Transfers files={runtime} />;
  return (
    <div className="files-page files-page--disabled app-fade-in">
      <UiPageTitle title={t('nav.files')} backLabel={t('files.backToNetwork')} onBack={() => selectPage('network')} />
      <FilesLockedPanel
        className="files-page__locked--account"
        Icon={AccountsIcon}
        title={t('files.gate.accountTitle')}
        body={t('files.gate.accountBody')}
        action={t('files.gate.addAccount')}
        onAction={openAccounts}
      />
    </div>
  );
}

function Transfers({ files }: { files: FilesRuntime }) {
  const { selectPage } = useRoot();
  const { t } = useTranslation();
  const isWide = useWideLayout();
  const isConnected = useStore(files.isConnected);
  const [showsHistory, setShowsHistory] = useState(false);
  const [filter, setFilter] = useState<HistoryFilter>('all');
  const history = { files, filter, onFilterChange: setFilter };
  return (
    <div
      className={classNames(
        'files-page app-fade-in',
        isWide && 'files-page--wide',
        !isConnected && 'files-page--disabled',
      )}
    >
      <ViewStack
        top={!isWide && showsHistory && <TransferHistoryList {...history} onBack={() => setShowsHistory(false)} />}
      >
        <div className="files-page__content">
          <UiPageTitle
            title={t('nav.files')}
            backLabel={t('files.backToNetwork')}
            onBack={() => selectPage('network')}
            action={
              <div className="files-page__actions">
                {!isWide && (
                  <TkTextButton icon={HistoryIcon} onClick={() => setShowsHistory(true)}>
                    {t('files.history.link')}
                  </TkTextButton>
                )}
                <DriveButton files={files} />
              </div>
            }
          />
          <SendArea files={files} />
        </div>
      </ViewStack>
      {isWide && <TransferHistoryList {...history} />}
    </div>
  );
}

/** Opens the company drive's own page. */
function DriveButton({ files }: { files: FilesRuntime }) {
  const { t } = useTranslation();
  const isolate = useIsolation();
  const isConnected = useStore(files.isConnected);
  const isOpening = useStore(files.compose, ({ companyDrivePending }) => companyDrivePending);
  const isUploading = useStore(files.compose, ({ uploading }) => uploading);
  const capacity = formatDriveCapacity(useStore(files.recipients, ({ driveDetails }) => driveDetails));
  const title = capacity ? t('files.drive.titleWithCapacity', { capacity: isolate(capacity) }) : t('files.drive.title');
  return (
    <TkTextButton
      icon={isOpening ? TkSpinner : CompanyDriveIcon}
      title={t('files.drive.openHelp')}
      disabled={!isConnected || isUploading || isOpening}
      onClick={() => void files.launchCompanyDrive()}
    >
      {isOpening ? t('files.drive.opening') : title}
    </TkTextButton>
  );
}

const GB = 1024 ** 3;

/** For example "12.5 / 100 GB"; empty if it is unknown. */
function formatDriveCapacity(details: DriveDetails | null): string {
  const { usedBytes = null, allocatedBytes = null } = details ?? {};
  if (usedBytes === null || !allocatedBytes) return '';
  const inGb = (bytes: number) => formatDecimals(bytes / GB, bytes / GB < 100 ? 1 : 0);
  return `${inGb(usedBytes)} / ${inGb(allocatedBytes)} ${byteUnit('GB')}`;
}
