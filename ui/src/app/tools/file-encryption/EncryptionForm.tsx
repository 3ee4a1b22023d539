import { useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { systemClock } from '../../clock.ts';
import { comeIntoView } from '../../kit/comeIntoView.ts';
import { GenerateIcon, HideIcon, ShowIcon } from '../../kit/icons.ts';
import { TkIconButton, TkTextButton } from '../../kit/tool/Buttons.tsx';
import { TkField, TkForm } from '../../kit/tool/Field.tsx';
import { TkNotice } from '../../kit/tool/Messages.tsx';
import { useStore } from '../../store.ts';
import { FileTitle } from '../FileTitle.tsx';
import { passwordLists } from '../passwords/passwordLists.ts';
import { StrengthLine } from '../passwords/StrengthLine.tsx';
import { suggestPassphrase } from '../passwords/suggestPassphrase.ts';
import { useDesktop } from '../useDesktop.tsx';
import { encryptionErrorText } from './encryptionErrors.ts';
import { isDecrypting, isMismatch, pdfPasswordLimit, strengthOf } from './encryptionState.ts';
import type { EncryptionPartProps } from './fileEncryption.ts';

/** The animation of the screen has ended by then. */
const FOCUS_MS = 450;

/** Asks for the password and for the folder of the new file. */
export function EncryptionForm({ encryption, state, formId }: EncryptionPartProps & { formId: string }) {
  const { t } = useTranslation();
  const { tab, source, password, again, showsPassword, job, error } = state;
  const lists = useStore(passwordLists);
  const decrypting = isDecrypting(state);
  const passwordField = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (!source) return;
    return systemClock.after(FOCUS_MS, () => {
      const field = passwordField.current;
      // The user may have begun to fill in the form.
      if (!field?.form?.contains(document.activeElement)) field?.focus();
    });
  }, [source]);

  const isWrong = error === 'wrong_passphrase';
  const max = pdfPasswordLimit(state);
  const tooLong = max !== null && t('widgets.content.passwordVault.passwordTooLong', { max });
  const judged = strengthOf(state, lists);
  const suggest = () => {
    const suggested = suggestPassphrase(lists.words);
    if (!suggested) return;
    flushSync(() => encryption.edit({ password: suggested, again: suggested, showsPassword: true }));
    // The user can now copy the password, or continue with Enter. On the button, Enter would suggest another one.
    passwordField.current?.focus();
    passwordField.current?.select();
  };
  const field = {
    type: showsPassword ? 'text' : 'password',
    disabled: job !== null,
    spellCheck: false,
    autoCapitalize: 'off',
    dir: 'ltr',
  };
  return (
    <TkForm
      ref={comeIntoView}
      id={formId}
      className="file-encryption__form"
      busy={job !== null}
      onSubmit={() => void encryption.run(t('fileCrypto.imagesName'))}
    >
      <p>{t(decrypting ? 'fileCrypto.form.decryptPrompt' : 'fileCrypto.form.encryptPrompt')}</p>
      <TkField
        {...field}
        ref={passwordField}
        label={t(decrypting ? 'fileCrypto.form.passphrase' : 'fileCrypto.form.password')}
        value={password}
        onChange={(event) => encryption.edit({ password: event.target.value })}
        error={tooLong || (isWrong && encryptionErrorText(t, error))}
        trailing={
          <TkIconButton
            icon={showsPassword ? HideIcon : ShowIcon}
            label={t(showsPassword ? 'fileCrypto.form.hide' : 'fileCrypto.form.show')}
            onClick={() => encryption.showPassword(!showsPassword)}
          />
        }
      />
      {!decrypting && (
        <>
          <TkField
            {...field}
            label={t('fileCrypto.form.again')}
            value={again}
            onChange={(event) => encryption.edit({ again: event.target.value })}
            error={isMismatch(state) && t('fileCrypto.form.mismatch')}
          />
          {judged && <StrengthLine {...judged} />}
          {judged?.isWeak && (
            <TkNotice tone="warning">
              {t(tab === 'pdf' ? 'fileCrypto.form.weakPdf' : 'fileCrypto.form.weakAge')}
            </TkNotice>
          )}
          <div>
            <TkTextButton icon={GenerateIcon} disabled={job !== null} onClick={suggest}>
              {t('fileCrypto.form.suggest')}
            </TkTextButton>
          </div>
        </>
      )}
      <OutputFolder encryption={encryption} state={state} />
      <TkNotice>{isWrong ? '' : encryptionErrorText(t, error)}</TkNotice>
    </TkForm>
  );
}

function OutputFolder({ encryption, state: { outputFolder, job } }: EncryptionPartProps) {
  const { t } = useTranslation();
  const desktop = useDesktop();
  const change = async () => {
    const options = { title: t('fileCrypto.dialogs.folder'), defaultPath: outputFolder };
    const chosen = await desktop.ask(() => globalThis.desktopBridge?.toolsPickFolder?.(options));
    if (chosen) encryption.edit({ outputFolder: chosen });
  };
  return (
    <>
      <div className="file-encryption__folder">
        <span>{t('fileCrypto.form.saveIn')}</span>
        <strong className="one-line">
          <FileTitle path={outputFolder} />
        </strong>
        <TkTextButton disabled={job !== null} onClick={() => void change()}>
          {t('fileCrypto.form.change')}
        </TkTextButton>
      </div>
      {desktop.notice}
    </>
  );
}
