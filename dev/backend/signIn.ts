import type { BackendRecord } from '../../contract/index.ts';
import type { World } from './world.ts';

/** The code with which the directory's page answers for a user without certificates. */
export const CODE_WITHOUT_CERTIFICATES = 'no-certificates';

export function startSignIn(world: World) {
  const state = `sign-in-${world.clock.now()}`;
  world.signIn = { state };
  return { status: 'success', auth_url: `${world.signInPage}?state=${state}` };
}

export function finishSignIn(world: World, { code, state }: BackendRecord) {
  const isOurs = world.signIn?.state === state;
  world.signIn = null;
  if (!isOurs) return { error: 'This sign-in was not started here.', auth_page: 'auth_failed.html' };
  const { certificates } = world.store;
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
}
