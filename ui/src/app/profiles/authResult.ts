/** The result of a directory sign-in, which is passed on in the query of the page's address. */
import type { AuthResultPayload } from '../../../../contract/index.ts';
import { plainText } from '../plainText.ts';
import { asRecord } from '../requests.ts';

export type AuthProvider = 'ad' | 'local-ad';

export const normalizeAuthProvider = (value: unknown): AuthProvider =>
  plainText(value).toLowerCase() === 'local-ad' ? 'local-ad' : 'ad';

/** Writes the result to the page's address. Returns false if the sign-in failed. */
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

  // The lists are matched by position. If one value is missing, the others at its position are left out too:
  // otherwise, one company's ID would be combined with another's licence.
  const complete = companies.flatMap((company, at) =>
    [company, licences[at], commonNames[at]].every(plainText) ? [at] : [],
  );
  const query = new URLSearchParams();
  const add = (name: string, values: unknown[]) => {
    for (const value of values) query.append(name, plainText(value));
  };
  const at = (list: unknown[]) => complete.filter((position) => position in list).map((position) => list[position]);
  add('email', emails.length > 1 ? at(emails) : emails);
  add('company_id', at(companies));
  add('license_id', at(licences));
  add('commonname', at(commonNames));
  add('name', at(names ?? []));
  query.append('auth_provider', provider);
  return query;
}
