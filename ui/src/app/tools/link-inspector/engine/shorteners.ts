/** Hosts of short links. Some belong to a brand and only shorten links to its own sites. */
export const SHORTENER_HOSTS: ReadonlySet<string> = new Set([
  ...['bit.ly', 'j.mp', 'tinyurl.com', 'tiny.cc', 'ow.ly', 'is.gd', 'v.gd', 'buff.ly', 'rebrand.ly', 'cutt.ly'],
  ...['shorturl.at', 'rb.gy', 't.ly', 's.id', 'u.to', 'soo.gd', 'adf.ly', 'bl.ink', 'dlvr.it', 'trib.al', 'snip.ly'],
  ...['clck.ru', 'vk.cc', 'qrco.de', 'shorte.st', 'short.gy', 'urlz.fr', 'tiny.one', 'lnk.to'],
  ...['t.co', 'lnkd.in', 'fb.me', 'amzn.to', 'a.co', 'aka.ms', '1drv.ms', 'goo.gl', 'spoti.fi', 'apple.co'],
]);
