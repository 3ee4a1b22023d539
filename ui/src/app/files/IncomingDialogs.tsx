import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { shownName } from '../../../../contract/index.ts';
import { formatBytes } from '../kit/bytes.ts';
import { ModalAbout } from '../kit/dialog/ModalAbout.tsx';
import { ModalButton, ModalDialog } from '../kit/dialog/ModalDialog.tsx';
import { ReceivedFileIcon, SuccessIcon, WarningIcon } from '../kit/icons.ts';
import { toastStore } from '../kit/toast.ts';
import { shownError } from '../shownError.ts';
import { useStore } from '../store.ts';
import type { IncomingTransfer } from './incomingTransfer.ts';
import { type QkdReceiveRequest, shortenFileName } from './receiveQuestion.ts';
import './dialogs.css';

/** The dialogs about files from colleagues. They appear on every page. */
export default function IncomingDialogs({ incoming }: { incoming: IncomingTransfer }) {
  const { question, savedPath, aborted } = useStore(incoming);
  return (
    <>
      {aborted && (
        <TransferAbortedModal reason={aborted} onClose={() => incoming.tell({ type: 'dismissed', what: 'aborted' })} />
      )}
      {savedPath && (
        <TransferReceivedModal
          path={savedPath}
          onClose={() => incoming.tell({ type: 'dismissed', what: 'savedPath' })}
        />
      )}
      {question && (
        <IncomingTransferConsentModal key={question.promptText} question={question} onAnswer={incoming.answer} />
      )}
    </>
  );
}

interface ConsentProps {
  question: QkdReceiveRequest;
  onAnswer: (accept: boolean, folder: string) => void;
}

function IncomingTransferConsentModal({ question, onAnswer }: ConsentProps) {
  const { t } = useTranslation();
  const [folder, setFolder] = useState('');
  const [picking, setPicking] = useState(false);
  useEffect(() => {
    const adopt = (path: string) => setFolder((chosen) => chosen || path);
    globalThis.desktopBridge?.getDownloadsPath?.().then(adopt, () => {});
  }, []);
  const change = async () => {
    setPicking(true);
    const chosen = await globalThis.desktopBridge?.pickDirectory?.(folder).catch((error) => {
      toastStore.show(shownError(error, t('files.notice.failed')), { tone: 'error' });
    });
    if (chosen) setFolder(chosen);
    setPicking(false);
  };
  const decline = () => onAnswer(false, folder);
  const { senderName, fileName, size } = question;
  return (
    <ModalDialog
      opensByItself
      className="settings-page__modal-card--download settings-page__modal-card--incoming"
      title={t('files.consent.title')}
      titleId="qkd-receive-title"
      closeLabel={t('files.consent.closeLabel')}
      onClose={decline}
      actions={
        <>
          <ModalButton onClick={decline}>{t('files.consent.no')}</ModalButton>
          <ModalButton variant="primary" disabled={!folder} onClick={() => onAnswer(true, folder)}>
            {t('files.consent.yes')}
          </ModalButton>
        </>
      }
    >
      <ModalAbout icon={ReceivedFileIcon} kicker={t('files.consent.kicker')}>
        {withValues(t('files.consent.body', { skipInterpolation: true }), {
          sender: senderName || t('files.anotherUser'),
          file: fileName ? t('files.consent.quotedFile', { name: shortenFileName(fileName) }) : t('files.panel.aFile'),
          size: formatBytes(size) || t('files.consent.unknownSize'),
        })}
      </ModalAbout>
      <Place label={t('files.consent.saveTo')} path={folder || t('files.consent.noFolder')}>
        <ModalButton busy={picking} onClick={() => void change()}>
          {picking ? t('files.drive.opening') : t('files.consent.change')}
        </ModalButton>
      </Place>
    </ModalDialog>
  );
}

function TransferReceivedModal({ path, onClose }: { path: string; onClose: () => void }) {
  const { t } = useTranslation();
  return (
    <ModalDialog
      opensByItself
      title={t('files.received.title')}
      titleId="qkd-receive-success-title"
      closeLabel={t('files.received.closeLabel')}
      onClose={onClose}
      actions={
        <>
          <ModalButton onClick={onClose}>{t('common.close')}</ModalButton>
          <ModalButton
            variant="primary"
            onClick={() => void globalThis.desktopBridge?.showItemInFolder?.(path).catch(() => {})}
          >
            {t('files.received.openInExplorer')}
          </ModalButton>
        </>
      }
    >
      <ModalAbout icon={SuccessIcon} tone="green" kicker={t('files.received.kicker')}>
        {t('files.received.success')}
      </ModalAbout>
      <Place label={t('files.received.savedTo')} path={path} />
    </ModalDialog>
  );
}

function TransferAbortedModal({ reason, onClose }: { reason: string; onClose: () => void }) {
  const { t } = useTranslation();
  return (
    <ModalDialog
      opensByItself
      title={t('files.aborted.title')}
      titleId="qkd-receive-aborted-title"
      closeLabel={t('files.aborted.closeLabel')}
      onClose={onClose}
      actions={<ModalButton onClick={onClose}>{t('common.close')}</ModalButton>}
    >
      <ModalAbout icon={WarningIcon} tone="amber" kicker={t('files.aborted.kicker')}>
        {reason}
      </ModalAbout>
    </ModalDialog>
  );
}

const Place = ({ label, path, children }: { label: string; path: string; children?: ReactNode }) => (
  <div className="files-dialog__place">
    <div>
      <small>{label}</small>
      <p title={shownName(path)}>{shownName(path)}</p>
    </div>
    {children}
  </div>
);

/** Inserts values from another person. They are isolated, so that they cannot change the direction of other text. */
function withValues(text: string, values: Record<string, string>): ReactNode[] {
  return text.split(/\{\{\s*(\w+)\s*\}\}/).map((part, at) => {
    // biome-ignore lint/suspicious/noArrayIndexKey: the text does not change
    return at % 2 ? <bdi key={at}>{shownName(values[part] ?? part)}</bdi> : part;
  });
}
