/** Sites of large services that belong to their customers and users. */
import type { SuffixMatch } from './publicSuffixList.ts';
import { percentDecoded, words } from './text.ts';

/** Customers, mostly companies, get a name below these. The public suffix list has few of them. */
const CUSTOMER_HOSTS: ReadonlySet<string> = new Set(
  words(`
    sharepoint.com onmicrosoft.com b2clogin.com ciamlogin.com visualstudio.com dynamics.com crm4.dynamics.com
    awsapps.com okta.com oktapreview.com okta-emea.com onelogin.com auth0.com eu.auth0.com us.auth0.com
    cloudflareaccess.com atlassian.net slack.com zoom.us webex.com zendesk.com freshdesk.com
    freshservice.com service-now.com my.salesforce.com lightning.force.com my.site.com typeform.com qualtrics.com
    eu.qualtrics.com bamboohr.com personio.de personio.com egnyte.com sharefile.com sharefile.eu
  `),
);
/** Each region has its own. */
const REGIONAL_CUSTOMER_HOST = /\.amazoncognito\.com$/;
/** Here, anyone can rent a server with any name. The public suffix list lacks these hosts. */
const SERVER_HOST = /^[a-z\d]+\.cloudapp\.azure\.com$/;

/** Names below these hosts that the services use themselves. */
const OWN_NAMES: ReadonlySet<string> = new Set(
  words(`
    www web app apps api auth account accounts id idbroker idbroker-eu login signin sso oauth my admin help support
    community docs developer developers status blog go info mail cdn static assets download downloads files form forms
    join marketplace code learn training partners careers jobs trust events news secure eu us
    us02web us04web us05web us06web
  `),
);

/** Sites and hosts of brands on which anyone can publish pages and files. */
const SHARED_HOSTS: ReadonlySet<string> = new Set(
  words(`
    sites.google.com docs.google.com drive.google.com script.google.com storage.cloud.google.com
    lookerstudio.google.com groups.google.com forms.office.com forms.cloud.microsoft customervoice.microsoft.com
    sway.office.com sway.cloud.microsoft onedrive.live.com 1drv.ms indd.adobe.com express.adobe.com
    googleusercontent.com googlegroups.com dropboxusercontent.com amazonaws.com drive.usercontent.google.com
    dl.dropbox.com paper.dropbox.com acrobat.adobe.com share.icloud.com
  `),
);
/** The same in a part of a brand's own site. */
const SHARED_PAGES = /^(www\.)?(dropbox\.com\/(s|sh|scl|transfer)|icloud\.com\/(iclouddrive|sharedalbum))\//;

export interface TenantMatch extends SuffixMatch {
  /** The owner is a customer of a service for companies. */
  isCustomer: boolean;
}

/** Finds the registered name, or the customer of a service that the name belongs to. */
export function matchTenant(match: SuffixMatch, labels: readonly string[]): TenantMatch {
  for (let start = 1; start < labels.length - 1; start++) {
    const suffix = labels.slice(start).join('.');
    const name = labels[start - 1] ?? '';
    if (SERVER_HOST.test(suffix)) return { owner: `${name}.${suffix}`, suffix, isPrivate: true, isCustomer: false };
    if (!CUSTOMER_HOSTS.has(suffix)) continue;
    if (OWN_NAMES.has(name)) break;
    return { owner: `${name}.${suffix}`, suffix, isPrivate: true, isCustomer: true };
  }
  return { ...match, isCustomer: REGIONAL_CUSTOMER_HOST.test(match.suffix) };
}

export const isSharedPage = (owner: string, host: string, pathPart: string): boolean =>
  SHARED_HOSTS.has(owner) || SHARED_HOSTS.has(host) || SHARED_PAGES.test(host + percentDecoded(pathPart));
