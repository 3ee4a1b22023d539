/** Domain endings that are suspicious by themselves. */

/** Very cheap, and common in spam. */
export const CHEAP_ENDINGS: ReadonlySet<string> = new Set([
  ...['top', 'xyz', 'icu', 'click', 'buzz', 'rest', 'cfd', 'sbs', 'cyou', 'bond', 'monster', 'quest', 'lol'],
  ...['gq', 'ml', 'cf', 'tk', 'ga', 'work', 'support', 'country', 'kim', 'loan', 'men', 'cc', 'vip', 'pw', 'ws', 'su'],
  ...['win', 'bid', 'mom', 'pics', 'autos', 'boats', 'homes', 'yachts', 'beauty', 'hair', 'skin', 'makeup'],
]);

/** Only authorities get names under these, such as gov.uk, gob.es and go.jp. */
export const isGovernmentEnding = (suffix: string): boolean =>
  /(^|\.)((my)?gov(\.[a-z]{2})?|(gob|gouv|gub)\.[a-z]{2}|go\.(cr|id|jp|ke|kr|th|tz|ug))$/.test(suffix);

/** These look like the extensions of files. */
export const FILE_LIKE_ENDINGS: ReadonlySet<string> = new Set(['zip', 'mov']);
