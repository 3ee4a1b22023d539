"""The URL scorer's network, and the form in which it is shipped."""

import math

import torch
import torch.nn.functional as F
from torch import nn

from tokens import SPECIAL_TOKENS

# Long queries end in what only machines read.
READ_TOKENS = 64
# The client warns mildly from 0.85 on, and strongly from 0.97 on. This model is too small for a strong warning.
NOTICE_SCORE = 0.85
HIGHEST_SCORE = 0.96
# Most of what people paste is harmless, and so is most of what the model is in two minds about.
SHARPNESS = 1.5


class UrlModel(nn.Module):
    """
    Two convolutions over the tokens, and what they find most in the host, most in the rest, and on average. A token
    is known by itself and by its letters; those are worked into one table before the model is shipped.
    """

    WIDTH, CHANNELS, LETTERS = 32, 128, 12

    def __init__(self, vocabulary):
        super().__init__()
        plain = ["" if token in SPECIAL_TOKENS else token for token in vocabulary]
        letters = [[ord(letter) for letter in token[: self.LETTERS].ljust(self.LETTERS, "\0")] for token in plain]
        lengths = [[len(token) / 8, len(token) > 6, len(token) == 1, len(token) == 2] for token in plain]
        self.register_buffer("letters", torch.tensor(letters))
        self.register_buffer("lengths", torch.tensor(lengths, dtype=torch.float32))
        self.register_buffer("slashes", torch.tensor([int("/" in token) for token in plain]))
        self.register_buffer("dots", torch.tensor([int("." in token) for token in plain]))
        self.token = nn.Embedding(len(vocabulary), self.WIDTH)
        nn.init.normal_(self.token.weight, std=0.05)
        self.letter = nn.Embedding(0x144, 16)
        self.letter_runs = nn.Conv1d(16, 48, 3, padding=1)
        self.from_letters = nn.Linear(48 + 4, self.WIDTH)
        self.part = nn.Embedding(6, self.WIDTH)
        self.label = nn.Embedding(5, self.WIDTH)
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
        is_host = (part == 1).long()
        # Labels count from the end of the host, where its owner is.
        dots = self.dots[ids] * is_host
        label = (dots.sum(1, keepdim=True) - torch.cumsum(dots, 1)).clamp(max=3) + 1
        in_host = is_host.to(torch.float32).unsqueeze(1) * mask
        found = (embedded + self.part(part.clamp(max=5)) + self.label(label * is_host)).transpose(1, 2) * mask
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
        every_id = torch.arange(len(models[0].letters))
        self.tables = nn.ParameterList([nn.Parameter(model.embed(every_id).detach().half()) for model in models])
        self.threshold = threshold
        self.notice = math.log(NOTICE_SCORE / (HIGHEST_SCORE - NOTICE_SCORE))

    def forward(self, input_ids, attention_mask):
        input_ids, attention_mask = input_ids[:, :READ_TOKENS], attention_mask[:, :READ_TOKENS]
        judged = [
            model.judge(F.embedding(input_ids, table).float(), input_ids, attention_mask)
            for model, table in zip(self.models, self.tables)
        ]
        beyond = sum(judged) / len(judged) - self.threshold
        return torch.sigmoid(SHARPNESS * beyond + self.notice) * HIGHEST_SCORE
