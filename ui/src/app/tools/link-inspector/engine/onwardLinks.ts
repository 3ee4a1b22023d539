/** Finds the links within an address, to which its site may redirect. */
import { percentDecoded } from './text.ts';

interface OnwardLinks {
  links: string[];
  /** The address without these links, whose words are about other sites. */
  ownPart: string;
}

/** Google's pages for phones redirect to the site that follows. */
const PHONE_PAGE = /^\/amp\/s\/(?=[^/]+\.)/;
const IGNORED_BY_BROWSERS = /[\t\n\r]|(?<=[=?&#])[\0- ]+/g;
/**
 * Parameters can also be "//example.com". Browsers accept both kinds of slashes, and any number. A link after a space
 * is only mentioned in a text, and one after "/web/2026.../" is the name of an archived page.
 */
const LINK_START = /(?=(?:(?<! |\/web\/\d\w*\/)https?:|(?<=[=?&#])[/\\])[/\\]+[^/\\\s])/i;
/** Mail filters write "__" or "___" around a link, and then a code. What follows "__." could also belong to the host. */
const LINK_END = /__;|___?\.(?![\w-]*[.%\x80-\uffff])|[\s"<>]/;

/** Sign-in pages name rights, standards, and programs on the user's own computer that wait for an answer. */
const RIGHTS = /^.(scope|acr_values)=/;
const NO_DESTINATIONS = ['www.w3.org', 'specs.openid.net', 'schemas.xmlsoap.org', 'localhost', '127.0.0.1'];

/**
 * The links can be anywhere in the path, query and fragment, whatever their parameters are called. They don't overlap,
 * which limits the work for crafted addresses with links in links.
 */
export function findOnwardLinks(pathPart: string): OnwardLinks {
  const isSignIn = /[?&]client_id=/.test(pathPart);
  const links: string[] = [];
  const ownPart = pathPart.replace(/.[^?&#]*/gs, (parameter) => {
    const [own = '', ...found] = splitAtLinks(parameter);
    if (found.length === 0 || RIGHTS.test(parameter)) return parameter;
    // The page to which a sign-in returns is often named after the service, as imitations are.
    const isReturn = isSignIn && /^.redirect_uri=/.test(parameter);
    for (const link of found.map(readLink)) links.push(isReturn ? withoutPath(link) : link);
    return own;
  });
  return {
    links: links.filter((link) => !NO_DESTINATIONS.includes(URL.parse(link)?.hostname ?? '')),
    // The query of a sign-in page is about the program that asks for it.
    ownPart: isSignIn ? (ownPart.split('?', 1)[0] ?? '') : ownPart,
  };
}

/** The first part is what precedes the links. */
function splitAtLinks(parameter: string): string[] {
  const split = (text: string) =>
    text.replace(IGNORED_BY_BROWSERS, '').replace(PHONE_PAGE, '/https://').split(LINK_START);
  const once = percentDecoded(parameter.replaceAll('+', ' '));
  const parts = split(once);
  // Some links are encoded twice. Decoding others twice could turn a part of their host into a fragment.
  return parts.length > 1 ? parts : split(percentDecoded(withoutCodes(once)));
}

/** Reads Base64, in which links start with "aHR0c", and codes such as "https-3A__shop-2D1.example_x". */
const withoutCodes = (text: string): string =>
  text
    .replace(/(aHR0c(?:[\w/-]{4})*[\w/-]{1,3})=*/g, (_, code: string) =>
      atob(code.replaceAll('-', '+').replaceAll('_', '/')),
    )
    .replace(/https?-3A__.*/is, (code) => code.replaceAll('_', '/').replaceAll('-', '%'));

function readLink(written: string): string {
  const link = written.replace(/^(https?:)?[/\\]+/i, (_, scheme = 'https:') => `${scheme}//`);
  // Before an "@", the host is still to come.
  return withoutPath(link).includes('@') ? link : (link.split(LINK_END, 1)[0] ?? '');
}

const withoutPath = (link: string): string => /^\w+:\/\/[^/\\?#]*/.exec(link)?.[0] ?? link;
