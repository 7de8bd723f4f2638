"""Vectors that carry the meaning of texts as far as they share words: each beginning of a word, whose end Korean
changes, has a place in them. Like those of the real model, they are never wholly strange to each other. A text that says
"raise", "exit" or "short" makes that fault."""

import math
import os
import re
import zlib

import model_hub

SHARED = 0.25  # of two texts without a common word


def parts(text):
    """With their weights: a long word means no more than a short one."""
    for word in re.findall(r"\w+", text.lower()):
        beginnings = [word[:length] for length in range(min(2, len(word)), len(word) + 1)]
        yield from ((part, len(beginnings) ** -0.5) for part in beginnings)


def vector_of(text):
    if text == "raise":
        raise ValueError("no such text")
    if text == "exit":
        os._exit(3)
    vector = [0.0] * (1023 if text == "short" else 1024)
    for part, weight in parts(text):
        place = zlib.crc32(part.encode())
        # Different words that share a place must not count as the same.
        vector[place % (len(vector) - 1) + 1] += weight if place >> 31 else -weight
    vector[0] = math.sqrt(sum(number * number for number in vector) * SHARED / (1 - SHARED))
    length = math.sqrt(sum(number * number for number in vector)) or 1
    return [number / length for number in vector]


class SentenceTransformer:
    def __init__(self, name, device):
        model_hub.load(name)

    def encode(self, texts, normalize_embeddings, batch_size, show_progress_bar):
        assert normalize_embeddings and not show_progress_bar
        return [vector_of(text) for text in texts]
