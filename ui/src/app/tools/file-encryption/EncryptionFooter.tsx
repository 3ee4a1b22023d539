import type { TFunction } from 'i18next';
import { useTranslation } from 'react-i18next';
import { LockIcon, UnlockIcon } from '../../kit/icons.ts';
import { TkButton } from '../../kit/tool/Buttons.tsx';
import { TkProgress } from '../../kit/tool/Messages.tsx';
import { canRun, type EncryptionState, runMode } from './encryptionState.ts';
import type { EncryptionPartProps } from './fileEncryption.ts';

const ACTIONS = {
  decrypt: 'fileCrypto.actions.decrypt',
  'lock-pdf': 'fileCrypto.actions.lockPdf',
  encrypt: 'fileCrypto.actions.encrypt',
} as const;

/** The button that submits the form, or the progress of the work. */
export function EncryptionFooter({ encryption, state, formId }: EncryptionPartProps & { formId: string }) {
  const { t } = useTranslation();
  const { job } = state;
  if (!job) {
    const mode = runMode(state);
    return (
      <div className="tk-footer-actions">
        <TkButton
          type="submit"
          form={formId}
          variant="primary"
          icon={mode === 'decrypt' ? UnlockIcon : LockIcon}
          disabled={!canRun(state)}
        >
          {t(ACTIONS[mode])}
        </TkButton>
      </div>
    );
  }
  const isMeasured = job.mode !== 'lock-pdf' && job.phase === 'work' && job.progress > 0;
  return (
    <>
      <div className="file-encryption__progress">
        <TkProgress percent={isMeasured ? job.progress * 100 : null} />
        <span>{progressText(t, job)}</span>
      </div>
      <TkButton disabled={!job.canBeCancelled} onClick={encryption.cancel}>
        {t('common.cancel')}
      </TkButton>
    </>
  );
}

function progressText(t: TFunction, { mode, phase, progress }: NonNullable<EncryptionState['job']>): string {
  if (phase === 'images') return t('fileCrypto.progress.makingPdf');
  if (mode === 'lock-pdf') return t('fileCrypto.progress.locking');
  if (!progress) return t('fileCrypto.progress.protecting');
  const percent = Math.floor(progress * 100);
  return t(mode === 'decrypt' ? 'fileCrypto.progress.decrypting' : 'fileCrypto.progress.encrypting', { percent });
}
