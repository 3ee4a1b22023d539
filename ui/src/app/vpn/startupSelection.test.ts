import { expect, test } from 'vitest';
import { cleanText, profileStem } from './profileText.ts';
import { readQueryParams } from './startupData.ts';
import {
  type AccessProfileRecord,
  buildProfileList,
  type ConnectionLogRecord,
  parseIdentityText,
  readProfileQuery,
  resolveBootstrapSelection,
} from './startupSelection.ts';

const office: AccessProfileRecord = {
  email: 'ann@example.com',
  companyid: 'c1',
  licenseid: 'l1',
  commonname: 'ann-laptop',
  profile: 'Office.ovpn',
  name: 'Office',
};
const home = { ...office, commonname: 'ann-home', profile: 'Home.ovpn', name: 'Home' };
const imported = { email: 'None', companyid: 'None', licenseid: 'None', profile: 'Lab.ovpn' };
const edit = (...lines: string[]) => lines.join('\n');

test.each([
  ['UTF-8 decoded as Latin-1', 'ZÃ¼rich\r', 'Zürich'],
  ['correct text', ' Zürich ', 'Zürich'],
  ['a decomposed letter', 'Zu\u0308rich', 'Zürich'],
  ['text beyond Latin-1', 'Łódź', 'Łódź'],
  ['nothing', null, ''],
])('cleans %s', (_name, raw, clean) => expect(cleanText(raw)).toBe(clean));

test('the name of a profile has no file extension', () => {
  expect(['Office.OVPN', 'office.log', 'a.ovpn.txt'].map(profileStem)).toEqual(['Office', 'office', 'a.ovpn.txt']);
});

test.each([
  [edit('a@b.c', 'c', 'l', 'cn', 'P.ovpn'), { commonname: 'cn', profile: 'P.ovpn' }],
  [edit('a@b.c', 'c', 'l', 'P.ovpn', 'ignored', 'cn'), { commonname: 'cn', profile: 'P.ovpn' }],
  [edit('a@b.c', 'c', 'l', 'P.ovpn'), { commonname: null, profile: 'P.ovpn' }],
  [edit('a@b.c', 'c', 'l', '', 'P.ovpn'), { commonname: null, profile: 'P.ovpn' }],
])('reads the identity text %j', (text, fields) => {
  expect(parseIdentityText(text)).toEqual({ email: 'a@b.c', companyid: 'c', licenseid: 'l', ...fields });
});

test('a number that identifies a profile becomes a text, on which the pages rely', () => {
  const [entry] = buildProfileList([{ ...office, companyid: 7 as unknown as string }]);
  expect(entry?.companyid).toBe('7');
});

test('profiles with the same name are numbered, except the first', () => {
  const names = buildProfileList([{ name: 'Office' }, { name: 'office', server: '10.0.0.1' }, { name: 'Home' }, {}]);
  expect(names.map((entry) => entry.display_name_with_ip)).toEqual([
    'Office',
    'office(2) - 10.0.0.1',
    'Home',
    'Profile',
  ]);
});

test.each([
  [
    'the edited profile',
    [office, home],
    edit('ann@example.com', 'c1', 'l1', 'ann-home', ''),
    'Home.ovpn',
    'edit_email',
  ],
  [
    'the first profile if the edited one is gone',
    [office, home],
    edit('bob@example.com', 'c1', 'l1'),
    'Office.ovpn',
    'first_user_fallback',
  ],
  ['no profile if only the case differs', [office], edit('Ann@example.com', 'c1', 'l1'), undefined, 'none'],
  [
    'an imported first profile even if the case differs',
    [imported, office],
    edit('Ann@example.com', 'c1', 'l1'),
    'Lab.ovpn',
    'imported_first_profile_fallback',
  ],
  ['no profile if there are none', [], edit('ann@example.com', 'c1', 'l1'), undefined, 'none'],
])('selects %s', (_name, all_user_data, edit_email, profile, source) => {
  const selection = resolveBootstrapSelection({ all_user_data, edit_email }, [], {});
  expect([selection.selectedProfile?.profile, selection.selectionSource]).toEqual([profile, source]);
  expect(selection.selectedIdentity?.email).toBe(selection.selectedProfile?.email ?? edit_email.split('\n')[0]);
});

test('the last log of the selected profile contains the status of the connection', () => {
  const log = { email: 'ANN@example.com', companyid: 'c1', licenseid: 'l1', user: 'Office.log' };
  const logs = [
    { ...log, connection: 'disconnected' },
    { ...log, connection: 'connected' },
    { ...log, user: 'Home' },
  ];
  const connection = (profile: AccessProfileRecord, records: ConnectionLogRecord[]) =>
    resolveBootstrapSelection({ all_user_data: [profile] }, records, {}).connection;

  expect(connection(office, logs)).toMatchObject({ status: 'CONNECTED', matchedCount: 2, hasAnyLogs: true });
  expect(connection({ ...office, licenseid: '' }, logs).matchedCount).toBe(0);
  expect(connection(office, [])).toMatchObject({ status: 'DISCONNECTED', hasAnyLogs: false });
  // The Corvane server identifies profiles only by their common name.
  const corvane = { ...office, profile_type: 'Corvane', commonname: 'Office', companyid: 'other' };
  expect(connection(corvane, logs).matchedCount).toBe(2);
});

test('decodes the query that the sign-in wrote', () => {
  expect(readQueryParams('?email=%22ana%2Bvpn%40acme.example%22&name=A+b&name=100%2525&constructor=x')).toEqual({
    email: ['ana+vpn@acme.example'],
    name: ['A b', '100%25'],
    constructor: ['x'],
  });
});

test('the query contains certificates to choose from, or reports that there are none', () => {
  expect(readProfileQuery({})).toEqual({ action: 'none', profiles: [] });
  expect(readProfileQuery({ email: ['None'], auth_provider: ['ad'] }).action).toBe('add-profile-no-options');
  expect(readProfileQuery({ email: ['a@b.c'], company_id: ['1', '2'], name: [] })).toEqual({
    action: 'choose-profile',
    profiles: [
      { email: 'a@b.c', company_id: '1', name: '' },
      { email: 'a@b.c', company_id: '2', name: '' },
    ],
  });
});
