/** The accounts screen's working state: a half-typed form or a running switch outlives the screen. */
import { createStore, useStore } from '../store.ts';
import type { AccountForm } from './accounts.ts';

interface AccountGateState {
  /** The view that the user chose; null leaves it to the list of accounts. */
  mode: 'select' | 'register' | null;
  /** The user asked for the form: it stays, whatever accounts arrive meanwhile. */
  registerRequested: boolean;
  form: AccountForm;
  /** An enrolment or a switch runs. */
  busy: boolean;
  switching: 'switching' | 'disconnectingFirst' | null;
  /** What the last enrolment or switch failed with. */
  error: string;
}

export const EMPTY_ACCOUNT_FORM: AccountForm = { email: '', companyName: '', enrollmentToken: '' };

export const AccountGateStore = createStore<AccountGateState>({
  mode: null,
  registerRequested: false,
  form: EMPTY_ACCOUNT_FORM,
  busy: false,
  switching: null,
  error: '',
});

export const useAccountGate = (): AccountGateState => useStore(AccountGateStore);

export const updateAccountGate = (changes: Partial<AccountGateState>): void =>
  AccountGateStore.setState({ ...AccountGateStore.getState(), ...changes });

/** Back to the start for a new visit; the form is kept, and a running operation left alone. */
export function resetAccountGate(): void {
  if (!AccountGateStore.getState().busy) updateAccountGate({ mode: null, registerRequested: false, error: '' });
}
