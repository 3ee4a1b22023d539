/** A directory sign-in hands its certificates on in the query of the window's address. */
import type { AuthResultPayload } from '../../../../contract/index.ts';
import { plainText } from '../plainText.ts';
import { asRecord } from '../requests.ts';

export type AuthProvider = 'ad' | 'local-ad';

export const normalizeAuthProvider = (value: unknown): AuthProvider =>
  plainText(value).toLowerCase() === 'local-ad' ? 'local-ad' : 'ad';

/** Writes the result into the window's query; false when it holds nothing to choose from. */
export function applyAuthResultToUrl(payload: AuthResultPayload): boolean {
  const query = authResultQuery(payload);
  if (!query) return false;
  replaceQuery(`?${query}`);
  return true;
}

export const clearUrlQuery = (): void => replaceQuery('');

const replaceQuery = (query: string): void =>
  history.replaceState(history.state, '', `${location.pathname}${query}${location.hash}`);

export function authResultQuery(payload: unknown): URLSearchParams | null {
  const result = asRecord(payload);
  if (!result) return null;
  const page = plainText(result.auth_page);
  const provider = normalizeAuthProvider(result.auth_provider || result.provider);
  if (page === 'auth_no_certificates.html' || page === '/auth_no_certificates') {
    return new URLSearchParams({ email: '', auth_provider: provider });
  }

  const emails = (Array.isArray(result.email) ? result.email : [result.email]).filter((email) => email != null);
  const [companies, licences, commonNames, names] = [
    result.cid_list,
    result.lid_list,
    result.cname_list,
    result.name_list,
  ].map((list): unknown[] => (Array.isArray(list) ? list : []));
  if (!emails.some(plainText) || !companies?.length || !licences?.length || !commonNames?.length) return null;

  // The lists belong together by position: one blank entry takes its neighbours with it, or one
  // company's ID would meet the licence of another.
  const whole = companies.flatMap((company, at) =>
    [company, licences[at], commonNames[at]].every(plainText) ? [at] : [],
  );
  const query = new URLSearchParams();
  const add = (name: string, values: unknown[]) => {
    for (const value of values) query.append(name, plainText(value));
  };
  const at = (list: unknown[]) => whole.filter((position) => position in list).map((position) => list[position]);
  add('email', emails.length > 1 ? at(emails) : emails);
  add('company_id', at(companies));
  add('license_id', at(licences));
  add('commonname', at(commonNames));
  add('name', at(names ?? []));
  query.append('auth_provider', provider);
  return query;
}
