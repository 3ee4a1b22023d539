/** Names of services that shorten links; some belong to a brand and shorten its own links only. */
export const SHORTENER_HOSTS: ReadonlySet<string> = new Set([
  ...['bit.ly', 'j.mp', 'tinyurl.com', 'tiny.cc', 'ow.ly', 'is.gd', 'v.gd', 'buff.ly', 'rebrand.ly', 'cutt.ly'],
  ...['shorturl.at', 'rb.gy', 't.ly', 's.id', 'u.to', 'soo.gd', 'adf.ly', 'bl.ink', 'dlvr.it', 'trib.al', 'snip.ly'],
  ...['clck.ru', 'vk.cc', 'qrco.de', 'shorte.st', 'short.gy', 'urlz.fr', 'tiny.one', 'lnk.to'],
  ...['t.co', 'lnkd.in', 'fb.me', 'amzn.to', 'a.co', 'aka.ms', '1drv.ms', 'goo.gl', 'spoti.fi', 'apple.co'],
]);
