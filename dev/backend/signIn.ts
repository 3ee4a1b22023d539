import type { SignInCalls } from '../../contract/endpoints/signIn.ts';
import type { Routes } from './feature.ts';

/** The authorisation code for a user without certificates. */
export const CODE_WITHOUT_CERTIFICATES = 'no-certificates';

/** The current sign-in. */
export const running = () => ({ state: '' });

export const routes: Routes<SignInCalls> = {
  START_AUTH({ running: { signIn }, clock, signInPage }) {
    signIn.state = `sign-in-${clock.now()}`;
    return { status: 'success', auth_url: `${signInPage}?state=${signIn.state}` };
  },

  HANDLE_AD_CALLBACK({ running: { signIn }, store }, { code, state }) {
    const isOurs = signIn.state !== '' && signIn.state === state;
    signIn.state = '';
    if (!isOurs) return { error: 'This sign-in was not started here.', auth_page: 'auth_failed.html' };
    const { certificates } = store.profiles;
    if (code === CODE_WITHOUT_CERTIFICATES || certificates.length === 0) {
      return { auth_page: 'auth_no_certificates.html', auth_provider: 'ad', email: '' };
    }
    return {
      auth_page: 'auth_success.html',
      auth_provider: 'ad',
      email: certificates[0]?.email,
      cid_list: certificates.map(({ companyid }) => companyid),
      lid_list: certificates.map(({ licenseid }) => licenseid),
      cname_list: certificates.map(({ commonname }) => commonname),
      name_list: certificates.map(({ name }) => name),
    };
  },
};
