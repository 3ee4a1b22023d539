"""Whose site an address belongs to, and what that site is used for here."""

import functools
import hashlib
import pathlib
import re

HERE = pathlib.Path(__file__).parent
ASSETS = HERE / "../../ui/assets"


def read_suffixes(text):
    return {line.split()[0] for line in text.splitlines() if line.strip() and not line.startswith("//")}


SUFFIX_LIST = (ASSETS / "public_suffix_list.dat").read_text("utf8")
SUFFIXES = read_suffixes(SUFFIX_LIST)
PUBLIC_SUFFIXES = read_suffixes(SUFFIX_LIST.split("// ===BEGIN PRIVATE DOMAINS===")[0])


def host_of(link):
    authority = re.match(r"(?i)https?://([^/?#\\]*)", link)
    return authority[1].split("@")[-1].split(":")[0].lower() if authority else ""


def site_of(host, suffixes=SUFFIXES):
    """What one owner has registered, or rented."""
    labels = host.split(".")
    for start in range(len(labels)):
        name, parent = ".".join(labels[start:]), ".".join(labels[start + 1 :])
        if "!" + name in suffixes:
            return name
        if name in suffixes or "*." + parent in suffixes:
            return ".".join(labels[max(start - 1, 0) :])
    return ".".join(labels[-2:])


def digit_of(site):
    return hashlib.sha256(site.encode()).hexdigest()[0]


@functools.cache
def use_of(host):
    """
    Whole sites are kept apart, always the same ones: an eighth for the final test, which nothing here may see, and an
    eighth on which the threshold is set. For the test, a rented name counts as its tenant's and as its owner's.
    """
    site, owner = site_of(host), site_of(host, PUBLIC_SUFFIXES)
    if digit_of(site) in "01" or digit_of(owner) in "01":
        return "test"
    return "tuning" if digit_of(site) in "23" else "training"


def first_label(site):
    return site.split(".")[0]
