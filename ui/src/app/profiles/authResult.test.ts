import { expect, test } from 'vitest';
import { authResultQuery } from './authResult.ts';

const lists = { cid_list: ['c1', 'c2', 'c3'], lid_list: ['l1', 'l2', 'l3'], cname_list: ['n1', 'n2', 'n3'] };

test.each([
  [
    'without certificates',
    { auth_page: ' /auth_no_certificates', provider: 'LOCAL-AD' },
    'email=&auth_provider=local-ad',
  ],
  [
    'with fewer addresses than certificates',
    { email: ['a', 'b'], ...lists },
    'email=a&email=b&company_id=c1&company_id=c2&company_id=c3&license_id=l1&license_id=l2&license_id=l3' +
      '&commonname=n1&commonname=n2&commonname=n3&auth_provider=ad',
  ],
  [
    'with a certificate that lacks its licence',
    { email: 'a', ...lists, lid_list: ['l1', ' ', 'l3'], name_list: ['One', 'Two', ''] },
    'email=a&company_id=c1&company_id=c3&license_id=l1&license_id=l3&commonname=n1&commonname=n3' +
      '&name=One&name=&auth_provider=ad',
  ],
  ['that failed', { auth_page: 'auth_failed' }, undefined],
  ['without common names', { email: 'a', ...lists, cname_list: [] }, undefined],
  ['that is not an object', 'auth_success.html', undefined],
])('the result of a sign-in %s', (_name, payload, query) => expect(authResultQuery(payload)?.toString()).toBe(query));
