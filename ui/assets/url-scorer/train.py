"""
Trains the URL scorer: makes url_tokenizer.json and url_scorer.onnx beside this file. README.md has the account.

    apt-get install python3-torch python3-regex
    /usr/bin/python3 train.py FOLDER    # with harmless.txt.gz and scam.txt.gz, an address a line
"""

import collections
import copy
import gzip
import heapq
import json
import math
import pathlib
import random
import re
import string
import sys
import unicodedata

import regex
import torch
import torch.nn.functional as F
from torch import nn

HERE = pathlib.Path(__file__).parent
MAX_TOKENS = 128
SPECIAL_TOKENS = ["[UNK]", "[CLS]", "[SEP]", "[PAD]", "[MASK]"]
CLS, SEP, PAD, MASK = 1, 2, 3, 4
VOCABULARY_SIZE = 8192

# Two models that began differently judge together: each alone has odd ideas of some addresses.
SEEDS = (1, 2)
EPOCHS = 10
BATCH = 256
LEARNING_RATE = 3e-3

# The client warns mildly from 0.85 on, and strongly from 0.97 on. This model is too small for a strong warning.
NOTICE_SCORE = 0.85
HIGHEST_SCORE = 0.96
# Of harmless addresses that it was not trained on, so many may reach the mild warning: elsewhere too it is to stay
# below 1 %.
FALSE_ALARMS = 0.005
# Most of what people paste is harmless, and so is most of what the model is in two minds about.
SHARPNESS = 1.5


# ---- Addresses ----


def read_suffixes():
    rules = set()
    for line in (HERE / "../public_suffix_list.dat").read_text("utf8").splitlines():
        if "===BEGIN PRIVATE DOMAINS===" in line:
            break
        if line.strip() and not line.startswith("//"):
            rules.add(line.split()[0])
    return rules


SUFFIXES = read_suffixes()


def host_of(link):
    authority = re.match(r"(?i)https?://([^/?#\\]*)", link)
    return authority[1].split("@")[-1].split(":")[0].lower() if authority else ""


def site_of(host):
    """The registered name, and so what two addresses of one owner have in common."""
    labels = host.split(".")
    for start in range(len(labels)):
        if ".".join(labels[start:]) in SUFFIXES or "*." + ".".join(labels[start + 1 :]) in SUFFIXES:
            return ".".join(labels[max(start - 1, 0) :])
    return ".".join(labels[-2:])


def read_links(folder):
    links = []
    for name, is_scam in (("harmless", 0), ("scam", 1)):
        with gzip.open(pathlib.Path(folder) / f"{name}.txt.gz", "rt", encoding="utf8") as lines:
            links += [(line.strip(), is_scam, site_of(host_of(line))) for line in lines if line.strip()]
    return links


SUBDOMAINS = (
    "login accounts account auth id my secure online app portal "
    "mail docs drive forms shop store support help blog news m en bank banking meine my"
).split()
SIGN_IN_PARTS = ("", "/account", "/user", "/identity", "/en")
SIGN_IN_PATHS = [
    *(part + page for part in SIGN_IN_PARTS for page in ("/login", "/signin", "/sign-in")),
    *("/users/sign_in", "/login?next=%2F", "/my-account/", "/checkout", "/password/reset"),
    "/oauth/authorize?response_type=code&client_id=web",
    # Banks have old machines.
    *("/olb/auth/logon.do", "/servlet/login.jsp", "/Account/Login.aspx", "/portal/Login.do?lang=en"),
]


WELL_KNOWN_SITES = (HERE / "well_known_sites.txt").read_text("utf8").split()


def invented_word(dice):
    """Such as the ids that shared documents, videos and meetings have."""
    return "".join(dice.choice(string.ascii_letters + string.digits) for _ in range(dice.randint(5, 30)))


def ordinary_path(dice):
    word, number = invented_word(dice), dice.randint(1, 10**9)
    shared = [f"/watch?v={word}", f"/d/{word}/edit", f"/file/d/{word}/view", f"/{word}", f"/p/{word}/"]
    shared += [f"/j/{number}?pwd={word}", f"/?id={number}"]
    # Newsletters count their clicks.
    shared += [f"/ls/click?upn={word}", f"/track/click?u={word}&id={number}"]
    return dice.choice(["/", dice.choice(SIGN_IN_PATHS), dice.choice(shared)])


TOPICS = (
    "account app bank breach buy charger customers data email help history how-to id ios iphone login market news new "
    "password pay phone price privacy review scam security service settings shares support test tips update wallet warns"
).split()


def page_about(brand, dice):
    """An article, a discussion or a program: scam addresses are not the only ones that name a brand."""
    words = [brand, *dice.sample(TOPICS, dice.randint(0, 4))]
    dice.shuffle(words)
    day = f"{dice.randint(2015, 2027)}/{dice.randint(1, 12):02}/{dice.randint(1, 28):02}"
    title = dice.choice("-_").join(words)
    places = ["/wiki/", f"/news/{day}/", f"/{day}/technology/", f"/questions/{dice.randint(1, 10**8)}/", "/r/", "/tag/"]
    return dice.choice([dice.choice(places) + title, f"/{brand}/{dice.choice(TOPICS)}", f"/search?q={'+'.join(words)}"])


def everyday_links(dice):
    """What people paste most, and the harmless list hardly has: well-known services, and machines close by."""
    for site in WELL_KNOWN_SITES:
        for _ in range(6):
            name = dice.choice(["", "www.", "www.", dice.choice(SUBDOMAINS) + "."])
            about = page_about(dice.choice(WELL_KNOWN_SITES).split(".")[0], dice)
            yield "https://" + name + site + (about if dice.random() < 0.35 else ordinary_path(dice))
    for _ in range(300):
        network = dice.choice(["192.168.{}.{}", "10.0.{}.{}", "172.16.{}.{}"])
        address = network.format(dice.randint(0, 3), dice.randint(1, 254))
        host = dice.choice([address, address, "localhost", "router.local", "printer.local", "nas.lan"])
        port, path = dice.choice(["", ":8080", ":3000"]), dice.choice(["/", "/admin", "/login", "/index.html"])
        yield "http://" + host + port + path


def borrowed_names(links, dice):
    """The name of a well-known site in front of another's, which some scams are and their list has too few of."""
    for _ in range(1500):
        site = dice.choice(links)[2]
        front = dice.choice(["", "www.", dice.choice(SUBDOMAINS) + "."]) + dice.choice(WELL_KNOWN_SITES)
        yield "https://" + front + dice.choice("..-") + site + dice.choice(["", "/", ordinary_path(dice)])


def restyle(link, is_scam, site, dice):
    """
    The lists differ in ways that say nothing of scams: of the harmless addresses 83 % begin with "www." and 85 % with
    https, of the others 14 % and 49 %. Both get the same mixture here, new in each epoch. And the harmless ones get
    some of the sign-in and shared pages that services have, and their list lacks.
    """
    parts = re.match(r"(?is)https?://(www\.)?([^/?#]*)(.*)$", link)
    if not parts:
        return link
    www, host, path = parts.groups()
    if not is_scam and dice.random() < 0.08:
        path = ordinary_path(dice)
    if www or host.lower() == site:
        www = "www." if dice.random() < 0.5 else ""
        if not is_scam and dice.random() < 0.08:
            www = dice.choice(SUBDOMAINS) + "."
    if path in ("", "/"):
        path = dice.choice(("", "/"))
    return ("https://" if dice.random() < 0.8 else "http://") + (www or "") + host + path


# ---- Tokens: byte-level BPE ----

PIECES = regex.compile(r"'s|'t|'re|'ve|'m|'ll|'d| ?\p{L}+| ?\p{N}+| ?[^\s\p{L}\p{N}]+|\s+(?!\S)|\s+")


def byte_characters():
    visible = [*range(33, 127), *range(161, 173), *range(174, 256)]
    hidden = [byte for byte in range(256) if byte not in visible]
    return {**{byte: chr(byte) for byte in visible}, **{byte: chr(256 + at) for at, byte in enumerate(hidden)}}


BYTE_CHARACTERS = byte_characters()


def pieces_of(text):
    text = unicodedata.normalize("NFC", text.lower())
    pieces = [piece.encode("utf8", "replace") for piece in PIECES.findall(text)]
    return ["".join(BYTE_CHARACTERS[byte] for byte in piece) for piece in pieces]


def join(symbols, pair):
    joined, at = [], 0
    while at < len(symbols):
        is_pair = tuple(symbols[at : at + 2]) == pair
        joined.append(pair[0] + pair[1] if is_pair else symbols[at])
        at += 2 if is_pair else 1
    return joined


def learn_tokens(links):
    """Counts in how many sites a piece occurs, so that no site's own words become tokens."""
    sites = collections.defaultdict(set)
    for link, _, site in links:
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
        ids = [id for piece in pieces_of(link) for id in self.tokens(piece)]
        return [CLS, *ids[: MAX_TOKENS - 2], SEP]


# ---- The model ----


class UrlModel(nn.Module):
    """
    Two convolutions over the tokens, and what they find most in the host, most in the rest, and on average. A token
    is known by itself and by its letters; those are worked into one table before the model is shipped.
    """

    WIDTH, CHANNELS, LETTERS = 24, 96, 12

    def __init__(self, vocabulary):
        super().__init__()
        plain = ["" if token in SPECIAL_TOKENS else token for token in vocabulary]
        letters = [[ord(letter) for letter in token[: self.LETTERS].ljust(self.LETTERS, "\0")] for token in plain]
        lengths = [[len(token) / 8, len(token) > 6, len(token) == 1, len(token) == 2] for token in plain]
        self.register_buffer("letters", torch.tensor(letters))
        self.register_buffer("lengths", torch.tensor(lengths, dtype=torch.float32))
        self.register_buffer("slashes", torch.tensor([int("/" in token) for token in plain]))
        self.token = nn.Embedding(len(vocabulary), self.WIDTH)
        nn.init.normal_(self.token.weight, std=0.05)
        self.letter = nn.Embedding(0x144, 16)
        self.letter_runs = nn.Conv1d(16, 48, 3, padding=1)
        self.from_letters = nn.Linear(48 + 4, self.WIDTH)
        self.part = nn.Embedding(6, self.WIDTH)
        self.short = nn.Conv1d(self.WIDTH, self.CHANNELS, 3, padding=1)
        self.long = nn.Conv1d(self.WIDTH, self.CHANNELS, 5, padding=2)
        self.hidden = nn.Linear(6 * self.CHANNELS, 64)
        self.out = nn.Linear(64, 1)
        self.dropout = nn.Dropout(0.3)

    def embed(self, ids):
        present, places = torch.unique(ids, return_inverse=True)
        letters = self.letters[present]
        runs = F.relu(self.letter_runs(self.letter(letters).transpose(1, 2)) * (letters > 0).unsqueeze(1)).amax(2)
        return F.embedding(places, self.token(present) + self.from_letters(torch.cat([runs, self.lengths[present]], 1)))

    def judge(self, embedded, ids, mask):
        mask = mask.to(torch.float32).unsqueeze(1)
        # The first token with a slash ends the scheme, the next one the host.
        part = torch.cumsum(self.slashes[ids], 1)
        in_host = (part == 1).to(torch.float32).unsqueeze(1) * mask
        found = (embedded + self.part(part.clamp(max=5))).transpose(1, 2) * mask
        found = torch.cat([F.relu(self.short(found)), F.relu(self.long(found))], 1) * mask
        summary = [(found * in_host).amax(2), (found * (1 - in_host)).amax(2), found.sum(2) / mask.sum(2)]
        return self.out(self.dropout(F.relu(self.hidden(self.dropout(torch.cat(summary, 1)))))).squeeze(1)

    def forward(self, ids, mask):
        return self.judge(self.embed(ids), ids, mask)


class ShippedModel(nn.Module):
    """Takes what the client gives, and answers on its scale."""

    def __init__(self, models, threshold):
        super().__init__()
        self.models = nn.ModuleList(models)
        every_id = torch.arange(VOCABULARY_SIZE)
        self.tables = nn.ParameterList([nn.Parameter(model.embed(every_id).detach().half()) for model in models])
        self.threshold = threshold
        self.notice = math.log(NOTICE_SCORE / (HIGHEST_SCORE - NOTICE_SCORE))

    def forward(self, input_ids, attention_mask):
        judged = [
            model.judge(F.embedding(input_ids, table).float(), input_ids, attention_mask)
            for model, table in zip(self.models, self.tables)
        ]
        beyond = sum(judged) / len(judged) - self.threshold
        return torch.sigmoid(SHARPNESS * beyond + self.notice) * HIGHEST_SCORE


def as_batch(sequences):
    longest = max(map(len, sequences))
    ids = torch.tensor([ids + [PAD] * (longest - len(ids)) for ids in sequences])
    return ids, (ids != PAD).long()


def batches(sequences, dice):
    """Of addresses of about the same length."""
    order = list(range(len(sequences)))
    dice.shuffle(order)
    made = []
    for start in range(0, len(order), BATCH * 40):
        part = sorted(order[start : start + BATCH * 40], key=lambda at: len(sequences[at]))
        made += [part[at : at + BATCH] for at in range(0, len(part), BATCH)]
    dice.shuffle(made)
    return made


def train(seed, links, tokenizer, vocabulary, report):
    dice = random.Random(seed)
    torch.manual_seed(seed)
    model = UrlModel(vocabulary)
    average = copy.deepcopy(model)
    sizes = collections.Counter(site for _, _, site in links)
    invented = [0.0] * len(list(everyday_links(dice))) + [1.0] * len(list(borrowed_names(links, dice)))
    # A site with many addresses says its own thing only so often.
    weights = torch.tensor([min(1, 3 / sizes[site]) for _, _, site in links] + [1.0] * len(invented))
    weights /= weights.mean()
    labels = torch.tensor([float(is_scam) for _, is_scam, _ in links] + invented)
    optimizer = torch.optim.AdamW(model.parameters(), LEARNING_RATE, weight_decay=0.01)
    steps = EPOCHS * (len(labels) // BATCH + 2)
    schedule = torch.optim.lr_scheduler.OneCycleLR(optimizer, LEARNING_RATE, total_steps=steps, pct_start=0.15)
    for epoch in range(EPOCHS):
        model.train()
        shown = [restyle(*link, dice) for link in links]
        shown += [*everyday_links(dice), *borrowed_names(links, dice)]
        sequences = [tokenizer.encode(link) for link in shown]
        for chosen in batches(sequences, dice):
            ids, mask = as_batch([sequences[at] for at in chosen])
            hidden = (torch.rand(ids.shape) < 0.1) & (ids > MASK) & (model.slashes[ids] == 0)
            judged = model(ids.masked_fill(hidden, MASK), mask)
            wanted = labels[chosen] * 0.98 + 0.01
            loss = (F.binary_cross_entropy_with_logits(judged, wanted, reduction="none") * weights[chosen]).mean()
            optimizer.zero_grad()
            loss.backward()
            optimizer.step()
            schedule.step()
            with torch.no_grad():
                for kept, new in zip(average.parameters(), model.parameters()):
                    kept.lerp_(new, 0.01)
        report(f"model {seed}, epoch {epoch}", [average])
    return average.eval()


def judge_all(models, sequences):
    judged = torch.zeros(len(sequences))
    with torch.no_grad():
        for chosen in batches(sequences, random.Random(0)):
            ids, mask = as_batch([sequences[at] for at in chosen])
            judged[chosen] = sum(model.eval()(ids, mask) for model in models) / len(models)
    return judged


# ---- The whole of it ----


def main(folder):
    links = read_links(folder)
    sites = sorted({site for _, _, site in links})
    random.Random(0).shuffle(sites)
    kept_apart = set(sites[: len(sites) // 8]) - {site_of(site) for site in WELL_KNOWN_SITES}
    # What strangers put on a well-known service has the service's own kind of address.
    trained = [link for link in links if link[2] not in kept_apart and not (link[1] and link[2] in WELL_KNOWN_SITES)]
    tested = [link for link in links if link[2] in kept_apart]

    vocabulary, merges = learn_tokens(trained)
    tokenizer = Tokenizer(vocabulary, merges)
    dice = random.Random(0)
    styles = {
        "as listed": [tokenizer.encode(link) for link, _, _ in tested],
        # Without the additions that only harmless addresses get.
        "restyled": [tokenizer.encode(restyle(link, 1, site, dice)) for link, _, site in tested],
    }
    is_scam = torch.tensor([is_scam for _, is_scam, _ in tested]) == 1
    common = (HERE / "common_pages.txt").read_text("utf8").split()

    def report(name, models):
        """Gives the threshold that keeps false alarms rare in either style."""
        judged = {style: judge_all(models, sequences) for style, sequences in styles.items()}
        threshold = max(torch.quantile(found[~is_scam], 1 - FALSE_ALARMS).item() for found in judged.values())
        for style, found in judged.items():
            alarms, caught = (found[~is_scam] >= threshold).float().mean(), (found[is_scam] >= threshold).float().mean()
            print(f"{name}, {style}: {caught:.1%} of scam and {alarms:.2%} of harmless addresses", flush=True)
        found = judge_all(models, [tokenizer.encode(link) for link in common])
        warned = [link for link, score in zip(common, found) if score >= threshold]
        print("    common pages that reach the warning:", warned, flush=True)
        return threshold

    models = [train(seed, trained, tokenizer, vocabulary, report) for seed in SEEDS]
    threshold = report("together", models)

    tokens = {token: at for at, token in enumerate(vocabulary)}
    written = {"type": "BPE", "vocab": tokens, "merges": [" ".join(pair) for pair in merges]}
    text = json.dumps({"version": "1.0", "model": written}, ensure_ascii=False, separators=(",", ":"))
    (HERE / "url_tokenizer.json").write_text(text, "utf8")
    example = torch.full((1, MAX_TOKENS), PAD)
    torch.onnx.export(
        ShippedModel(models, threshold).eval(),
        (example, torch.ones_like(example)),
        str(HERE / "url_scorer.onnx"),
        input_names=["input_ids", "attention_mask"],
        output_names=["score"],
        opset_version=14,
    )


if __name__ == "__main__":
    torch.set_num_threads(1)
    main(sys.argv[1])
