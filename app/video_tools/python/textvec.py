"""Turns texts into vectors of 1024 numbers and length 1.

Once for many, {"texts": [...], "out": FILE} on standard input: the vectors go to that file, one behind the other.
With --serve it stays and answers a line for each line that it reads.
"""

import os
import sys

# Libraries print messages while they load and work, which must not get between the answers.
answers = os.fdopen(os.dup(1), "w", encoding="utf-8")
os.dup2(2, 1)

import base64
import json

import numpy
import torch
from sentence_transformers import SentenceTransformer

MODEL = "BAAI/bge-m3"
DIMS = 1024


def load_model():
    if torch.backends.mps.is_available():
        device = "mps"
    elif torch.cuda.is_available():
        device = "cuda"
    else:
        device = "cpu"
    return SentenceTransformer(MODEL, device=device)


def encode(model, texts):
    if not texts:
        return numpy.zeros((0, DIMS), dtype="<f4")
    vectors = model.encode(texts, normalize_embeddings=True, batch_size=16, show_progress_bar=False)
    return numpy.ascontiguousarray(vectors, dtype="<f4")


def answer(value):
    answers.write(json.dumps(value) + "\n")
    answers.flush()


def run_batch():
    request = json.loads(sys.stdin.buffer.read())
    texts = request.get("texts") or []
    vectors = encode(load_model(), texts)
    if texts:
        with open(request["out"], "wb") as file:
            file.write(vectors.tobytes())
    answer({"count": len(texts), "dims": vectors.shape[1]})


def serve():
    model = load_model()
    answer({"ready": True})
    for line in sys.stdin.buffer:
        line = line.strip()
        if not line:
            continue
        try:
            texts = json.loads(line).get("texts") or []
            vectors = encode(model, texts)
            data = base64.b64encode(vectors.tobytes()).decode("ascii")
            answer({"count": len(texts), "dims": vectors.shape[1], "data": data})
        except Exception as error:
            answer({"error": str(error)})


if "--serve" in sys.argv[1:]:
    serve()
else:
    run_batch()
