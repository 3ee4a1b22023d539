"""Listed addresses: harmless ones and scams."""

import collections
import gzip
import html
import pathlib
import re
import subprocess

from invented import invented_id
from sites import PUBLIC_SUFFIXES, SUFFIXES, host_of, site_of, use_of


def read_lists(folder):
    """Gives (address, whether it is a scam, its site)."""
    for name, is_scam in (("harmless", 0), ("scam", 1)):
        with gzip.open(pathlib.Path(folder) / f"{name}.txt.gz", "rt", encoding="utf8") as lines:
            for line in lines:
                link = html.unescape(line.strip())
                host = host_of(link)
                if link and use_of(host) != "test":
                    yield link, is_scam, site_of(host)


FILTER_LISTS = pathlib.Path("/usr/share/mozilla/extensions")
# Where companies have their statistics, newsletters and sign-in pages.
COMPANY_HOST = r"(?m)^\|\|(?:s?metrics?|s?stats|somni|sanalytics|marketing|info)\."


def filter_list(name):
    return next(FILTER_LISTS.rglob(name)).read_text("utf8")


def read_companies():
    """Sites that measure their visitors or show advertisements: companies, shops, newspapers, forums."""
    rules = filter_list("easyprivacy.txt") + filter_list("easylist.txt")
    hosts = re.findall(COMPANY_HOST + r"([a-z0-9.-]+\.[a-z]{2,})\^$", rules)
    for listed in re.findall(r"(?m)^([a-z0-9.,-]+)#[@?$]*#", rules):
        hosts += listed.split(",")
    sites = {site_of(host) for host in hosts}
    return [site for site in sites if "." in site and use_of(site) != "test"]


# Of the many hosts that web pages load something from, most with these names, or with others beside them, are genuine.
COMMON_FRONTS = set(
    "account accounts api app assets auth blog booking careers cdn checkout forms go help images img info jobs learn login "
    "m map maps media my news pay portal secure shop sso static store support tickets web widget widgets www".split()
)
DOUBTFUL_NAME = r"\d.*\d.*\d|\.(bet|buzz|cc|cfd|click|club|cn|fun|icu|live|online|pw|ru|sbs|shop|site|top|vip|win|xyz)$"


def read_suppliers(folder):
    """Companies whose services other web sites use."""
    fronts = collections.defaultdict(set)
    for line in (pathlib.Path(folder) / "node_modules/third-party-web/dist/domain-map.csv").read_text("utf8").split():
        host = line.split(",")[0]
        site = site_of(host)
        if site not in SUFFIXES and site == site_of(host, PUBLIC_SUFFIXES) and not re.search(DOUBTFUL_NAME, site):
            fronts[site].add(host.removesuffix(site).rstrip("."))
    return [site for site, found in fronts.items() if (len(found) > 1 or found & COMMON_FRONTS) and use_of(site) != "test"]


def read_recent_scams(dice):
    """What is blocked as phishing; "*" in it stands for anything."""
    section = filter_list("badware.min.txt").split("\n! phishing\n")[1].split("\n! Group Bobry\n")[0]
    for rule in re.findall(r"(?m)^\|\|([a-z0-9*.-]+\.[a-z]{2,}(?:/[^$|^]*)?)[\^|]*\$(?:all|doc)$", section):
        link = "https://" + re.sub(r"\*", lambda _: invented_id(dice, 4, 10).lower(), rule)
        site = site_of(host_of(link))
        if site not in SUFFIXES and use_of(site) != "test":
            yield link, 1, site


def read_homepages():
    """Of the programs in Debian, at most three of a site."""
    packages = subprocess.run(["apt-cache", "dumpavail"], capture_output=True, text=True, check=True).stdout
    found = collections.Counter()
    for link in sorted(set(re.findall(r"(?m)^Homepage: (https?://\S+)$", packages))):
        site = site_of(host_of(link))
        found[site] += 1
        if found[site] <= 3 and use_of(host_of(link)) != "test":
            yield link, 0, site


def restyle(link, is_scam, site, dice):
    """
    The lists differ in ways that say nothing of scams: of the harmless addresses 83 % begin with "www." and 85 % with
    https, of the others 14 % and 49 %. Both get the same mixture here, new in each epoch.
    """
    parts = re.match(r"(?is)https?://(www\.)?([^/?#]*)(.*)$", link)
    if not parts:
        return link
    www, host, path = parts.groups()
    if www or host.lower() == site:
        www = "www." if dice.random() < 0.5 else ""
    if path in ("", "/"):
        path = dice.choice(("", "/"))
    return ("https://" if dice.random() < 0.8 else "http://") + (www or "") + host + path
