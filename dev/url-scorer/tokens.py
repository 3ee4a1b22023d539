"""Byte-level BPE, as ui/src/app/tools/link-inspector/model/bpeTokenizer.ts reads it."""

import collections
import heapq
import math
import unicodedata

import regex

MAX_TOKENS = 128
SPECIAL_TOKENS = ["[UNK]", "[CLS]", "[SEP]", "[PAD]", "[MASK]"]
CLS, SEP, PAD, MASK = 1, 2, 3, 4
VOCABULARY_SIZE = 8192

PIECES = regex.compile(r"'s|'t|'re|'ve|'m|'ll|'d| ?\p{L}+| ?\p{N}+| ?[^\s\p{L}\p{N}]+|\s+(?!\S)|\s+")


def byte_characters():
    visible = [*range(33, 127), *range(161, 173), *range(174, 256)]
    hidden = [byte for byte in range(256) if byte not in visible]
    return {**{byte: chr(byte) for byte in visible}, **{byte: chr(256 + at) for at, byte in enumerate(hidden)}}


BYTE_CHARACTERS = byte_characters()


def pieces_of(text):
    for piece in PIECES.finditer(unicodedata.normalize("NFC", text.lower())):
        yield "".join(BYTE_CHARACTERS[byte] for byte in piece[0].encode("utf8", "replace"))


def join(symbols, pair):
    joined, at = [], 0
    while at < len(symbols):
        is_pair = tuple(symbols[at : at + 2]) == pair
        joined.append(pair[0] + pair[1] if is_pair else symbols[at])
        at += 2 if is_pair else 1
    return joined


def learn_tokens(links_and_sites):
    """Counts in how many sites a piece occurs, so that no site's own words become tokens."""
    sites = collections.defaultdict(set)
    for link, site in links_and_sites:
        for piece in pieces_of(link):
            sites[piece].add(site)
    words = [(list(piece), len(found)) for piece, found in sorted(sites.items()) if len(found) > 1]

    counts, places = collections.Counter(), collections.defaultdict(set)
    for at, (symbols, count) in enumerate(words):
        for pair in zip(symbols, symbols[1:]):
            counts[pair] += count
            places[pair].add(at)
    vocabulary = SPECIAL_TOKENS + sorted(BYTE_CHARACTERS.values())
    merges = []
    heap = [(-count, pair) for pair, count in counts.items()]
    heapq.heapify(heap)
    while len(vocabulary) < VOCABULARY_SIZE:
        count, pair = heapq.heappop(heap)
        if counts[pair] != -count:
            continue  # An old count; the new one stands further on.
        merges.append(pair)
        if pair[0] + pair[1] not in vocabulary:
            vocabulary.append(pair[0] + pair[1])
        changed = set()
        for at in places.pop(pair):
            symbols, weight = words[at]
            for old in zip(symbols, symbols[1:]):
                counts[old] -= weight
                changed.add(old)
            symbols[:] = join(symbols, pair)
            for new in zip(symbols, symbols[1:]):
                counts[new] += weight
                places[new].add(at)
                changed.add(new)
        for other in changed:
            if counts[other] > 0:
                heapq.heappush(heap, (-counts[other], other))
    return vocabulary, merges


class Tokenizer:
    def __init__(self, vocabulary, merges):
        self.ids = {token: at for at, token in enumerate(vocabulary)}
        self.ranks = {pair: at for at, pair in enumerate(merges)}
        self.known = {}

    def tokens(self, piece):
        if piece not in self.known:
            symbols = list(piece)
            while len(symbols) > 1:
                best = min(zip(symbols, symbols[1:]), key=lambda pair: self.ranks.get(pair, math.inf))
                if best not in self.ranks:
                    break
                symbols = join(symbols, best)
            self.known[piece] = [self.ids[symbol] for symbol in symbols]
        return self.known[piece]

    def encode(self, link):
        ids = [CLS]
        for piece in pieces_of(link):
            ids += self.tokens(piece)
            if len(ids) >= MAX_TOKENS - 1:
                break
        return [*ids[: MAX_TOKENS - 1], SEP]
