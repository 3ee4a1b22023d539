"""
Trains the URL scorer, and writes it to ui/assets/url-scorer/. README.md describes the lists that it needs.

    apt-get install python3-torch python3-regex webext-ublock-origin-firefox
    npm install --prefix FOLDER third-party-web
    /usr/bin/python3 train.py FOLDER    # also has harmless.txt.gz and scam.txt.gz, an address a line
"""

import collections
import copy
import json
import multiprocessing
import random
import sys

import torch
import torch.nn.functional as F

from invented import WELL_KNOWN_SITES, Inventor, local_address
from lists import read_companies, read_homepages, read_lists, read_recent_scams, read_suppliers, restyle
from model import READ_TOKENS, ShippedModel, UrlModel
from sites import ASSETS, use_of
from tokens import MASK, MAX_TOKENS, PAD, Tokenizer, learn_tokens

# Models that began differently judge together: each alone has odd ideas of some addresses.
SEEDS = range(1, 9)
EPOCHS = 8
BATCH = 256
LEARNING_RATE = 3e-3
# How many of each kind are invented anew for each epoch.
INVENTED = {
    "service_page": 30000,
    "site_page": 30000,
    "company_page": 18000,
    "ordinary_page": 20000,
    "article": 2000,
    "scam": 7000,
}

# Of the harmless addresses that it was not trained on, so many may reach the mild warning.
FALSE_ALARMS = 0.003


def invent(inventor, counts, dice):
    links = [(inventor.invent(kind, dice), kind == "scam") for kind, count in counts.items() for _ in range(count)]
    return links + [(local_address(dice), False) for _ in range(300)]


def as_batch(sequences):
    longest = min(max(map(len, sequences)), READ_TOKENS)
    ids = torch.tensor([ids[:longest] + [PAD] * (longest - len(ids)) for ids in sequences])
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


def train(seed, links, inventor, tokenizer, vocabulary, report):
    dice = random.Random(seed)
    torch.manual_seed(seed)
    model = UrlModel(vocabulary)
    average = copy.deepcopy(model)
    sizes = collections.Counter(site for _, _, site in links)
    # A site with many addresses says its own thing only so often.
    listed = [min(1, 3 / sizes[site]) for _, _, site in links]
    optimizer = torch.optim.AdamW(model.parameters(), LEARNING_RATE, weight_decay=0.01)
    steps = EPOCHS * ((len(links) + sum(INVENTED.values()) + 300) // BATCH + 2)
    schedule = torch.optim.lr_scheduler.OneCycleLR(optimizer, LEARNING_RATE, total_steps=steps, pct_start=0.15)
    for epoch in range(EPOCHS):
        model.train()
        invented = invent(inventor, INVENTED, dice)
        shown = [(restyle(*link, dice), link[1]) for link in links] + invented
        weights = torch.tensor(listed + [1.0] * len(invented))
        weights /= weights.mean()
        labels = torch.tensor([float(is_scam) for _, is_scam in shown])
        sequences = [tokenizer.encode(link) for link, _ in shown]
        for chosen in batches(sequences, dice):
            ids, mask = as_batch([sequences[at] for at in chosen])
            hidden = (torch.rand(ids.shape) < 0.1) & (ids > MASK) & (model.slashes[ids] == 0) & (model.dots[ids] == 0)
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


class Report:
    """Tells how models judge sites that they were not trained on."""

    def __init__(self, links, inventor, tokenizer):
        dice = random.Random(0)
        samples = {
            "listed harmless": [link for link, is_scam, _ in links if not is_scam],
            "listed scams": [link for link, is_scam, _ in links if is_scam],
            **{kind: [inventor.invent(kind, dice) for _ in range(3000)] for kind in INVENTED},
        }
        encode = lambda link: tokenizer.encode(link.replace("http:", "https:"))
        self.sequences = {kind: [encode(link) for link in found] for kind, found in samples.items()}

    def __call__(self, name, models):
        """Gives the threshold that keeps false alarms rare."""
        judged = {kind: judge_all(models, sequences) for kind, sequences in self.sequences.items()}
        harmless = torch.cat([found for kind, found in judged.items() if "scam" not in kind])
        threshold = torch.quantile(harmless, 1 - FALSE_ALARMS).item()
        shares = [f"{kind} {(found >= threshold).float().mean():.2%}" for kind, found in judged.items()]
        print(f"{name}: {', '.join(shares)}", flush=True)
        return threshold


def main(folder):
    listed = [*read_lists(folder), *read_homepages(), *read_recent_scams(random.Random(0))]
    companies = read_companies() + read_suppliers(folder)
    ordinary = sorted({site for _, is_scam, site in listed if not is_scam and "." in site})
    # What strangers put on a well-known service has the service's own kind of address.
    listed = [link for link in listed if not (link[1] and link[2] in WELL_KNOWN_SITES)]
    trained = [link for link in listed if use_of(link[2]) == "training"]
    inventor = Inventor(ordinary, companies, "training")

    samples = [(link, site) for link, _, site in trained]
    samples += [(link, link) for link, _ in invent(inventor, INVENTED, random.Random(0))]
    vocabulary, merges = learn_tokens(samples)
    tokenizer = Tokenizer(vocabulary, merges)

    tuned = [link for link in listed if use_of(link[2]) == "tuning"]
    report = Report(tuned, Inventor(ordinary, companies, "tuning"), tokenizer)
    with multiprocessing.Pool(len(SEEDS), torch.set_num_threads, (1,)) as pool:
        models = pool.starmap(train, [(seed, trained, inventor, tokenizer, vocabulary, report) for seed in SEEDS])
    threshold = report("together", models)

    tokens = {token: at for at, token in enumerate(vocabulary)}
    written = {"type": "BPE", "vocab": tokens, "merges": [" ".join(pair) for pair in merges]}
    text = json.dumps({"version": "1.0", "model": written}, ensure_ascii=False, separators=(",", ":"))
    (ASSETS / "url-scorer/url_tokenizer.json").write_text(text, "utf8")
    example = torch.full((1, MAX_TOKENS), PAD)
    torch.onnx.export(
        ShippedModel(models, threshold).eval(),
        (example, torch.ones_like(example)),
        str(ASSETS / "url-scorer/url_scorer.onnx"),
        input_names=["input_ids", "attention_mask"],
        output_names=["score"],
        opset_version=14,
    )


if __name__ == "__main__":
    torch.set_num_threads(1)
    main(sys.argv[1])
