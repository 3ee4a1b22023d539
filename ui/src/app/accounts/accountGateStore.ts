/** The state of the accounts page. It is kept while another page is shown, including a half-typed form. */
import { createStore, useStore } from '../store.ts';
import type { AccountForm } from './accounts.ts';

interface AccountGateState {
  /** The view that the user chose. Null shows the list, or the form if there are no accounts. */
  mode: 'select' | 'register' | null;
  /** The user opened the form, so it stays open when accounts are loaded. */
  registerRequested: boolean;
  form: AccountForm;
  /** An account is being added or selected. */
  busy: boolean;
  switching: 'switching' | 'disconnectingFirst' | null;
  /** Why the last account could not be added or selected. */
  error: string;
}

export const EMPTY_ACCOUNT_FORM: AccountForm = { email: '', companyName: '', enrollmentToken: '' };
/** Closes the form. */
export const BACK_TO_LIST = { mode: 'select', registerRequested: false, form: EMPTY_ACCOUNT_FORM } as const;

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

/** Resets the page for the next visit. The form is kept, and a running operation continues. */
export function resetAccountGate(): void {
  if (!AccountGateStore.getState().busy) updateAccountGate({ mode: null, registerRequested: false, error: '' });
}
