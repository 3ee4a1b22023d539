import { type ComponentProps, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { CompanyIcon } from '../kit/icons.ts';
import { UiDisc } from '../kit/page/Marks.tsx';
import { OutlinedField } from '../kit/page/OutlinedField.tsx';
import { UiPageTitle } from '../kit/page/Page.tsx';
import { classNames } from '../kit/tones.ts';
import { TkButton } from '../kit/tool/Buttons.tsx';
import { TkForm } from '../kit/tool/Field.tsx';
import { useRoot } from '../useRoot.ts';
import { AccountNotice } from './AccountNotice.tsx';
import { addAccount } from './accountChanges.ts';
import { AccountGateStore, updateAccountGate, useAccountGate } from './accountGateStore.ts';
import type { AccountForm as FormValues } from './accounts.ts';

interface AccountFormProps {
  /** There is no account yet. */
  isFirst: boolean;
  /** The client cannot be used without an account. */
  gated: boolean;
}

/** Enrols this computer with an e-mail address, a company and a token. */
export function AccountForm({ isFirst, gated }: AccountFormProps) {
  const { t } = useTranslation();
  const root = useRoot();
  const { form, busy, error } = useAccountGate();
  const isReady = !busy && Object.values(form).every((value) => value.trim() !== '');
  const field = (name: keyof FormValues) => ({
    name,
    value: form[name],
    disabled: busy,
    invalid: error !== '',
    spellCheck: false,
    onChange: ({ target }: { target: HTMLInputElement }) =>
      updateAccountGate({ form: { ...AccountGateStore.getState().form, [name]: target.value }, error: '' }),
  });
  return (
    <>
      {isFirst && (
        <div className="accounts-intro">
          <UiDisc Icon={CompanyIcon} size={44} />
          <p>{t(gated ? 'accounts.gate.intro' : 'accounts.emptyIntro')}</p>
        </div>
      )}
      <UiPageTitle title={t('accounts.add')} subtitle={t('accounts.form.subtitle')} />
      {!busy && <AccountNotice />}
      <TkForm busy={busy} onSubmit={() => isReady && addAccount(root)}>
        <AccountsField label={t('accountGate.form.email')} type="email" autoComplete="email" {...field('email')} />
        <AccountsField label={t('accountGate.form.company')} autoComplete="organization" {...field('companyName')} />
        <AccountsField
          label={t('accountGate.form.enrollmentToken')}
          type="password"
          autoComplete="one-time-code"
          {...field('enrollmentToken')}
        />
        {error && (
          <p className="accounts-error" role="alert">
            {error}
          </p>
        )}
        <TkButton variant="primary" type="submit" busy={busy} disabled={!isReady}>
          {t(busy ? 'accounts.form.adding' : 'accounts.add')}
        </TkButton>
      </TkForm>
    </>
  );
}

/** Its classes show its state. */
function AccountsField(field: ComponentProps<typeof OutlinedField>) {
  const [isFocused, setFocused] = useState(false);
  const states = {
    filled: String(field.value).trim() !== '',
    focused: isFocused,
    error: field.invalid,
    disabled: field.disabled,
  };
  return (
    <OutlinedField
      {...field}
      className={classNames(
        'accounts-field',
        ...Object.entries(states).map(([state, isOn]) => isOn && `accounts-field--${state}`),
      )}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
    />
  );
}
