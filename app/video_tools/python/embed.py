"""Turns pictures of products into vectors of 768 numbers and length 1.

Reads {"items": [{"key", "path", "box", "crop_out"}, ...]} and writes {key: vector}. A picture that can't be read is
missing there. With a box only that part of it counts, which is saved where "crop_out" says.
"""

import os
import sys

# Libraries print messages while they load and work. The reader must only get the answer.
answers = os.fdopen(os.dup(1), "w", encoding="utf-8")
os.dup2(2, 1)

import json

import open_clip
import torch
from PIL import Image

MODEL = "hf-hub:Marqo/marqo-fashionSigLIP"
BATCH = 16
PIXELS = 1.5  # larger numbers of a box aren't parts of the picture's size
PADDING = 0.04  # of the box's longer side
SMALLEST = 16  # pixels that still show something


def pick_device():
    if torch.backends.mps.is_available():
        return "mps"
    return "cuda" if torch.cuda.is_available() else "cpu"


def crop(image, box):
    if not box or len(box) != 4:
        return image
    x0, y0, x1, y1 = (float(side) for side in box)
    width, height = image.size
    if max(x0, y0, x1, y1) > PIXELS:
        x0, x1, y0, y1 = x0 / width, x1 / width, y0 / height, y1 / height
    x0, x1 = sorted((x0, x1))
    y0, y1 = sorted((y0, y1))
    pad = max(x1 - x0, y1 - y0) * PADDING
    left, top = max(0, int((x0 - pad) * width)), max(0, int((y0 - pad) * height))
    right, bottom = min(width, int((x1 + pad) * width)), min(height, int((y1 + pad) * height))
    if right - left < SMALLEST or bottom - top < SMALLEST:
        return image
    return image.crop((left, top, right, bottom))


def read_image(item):
    image = crop(Image.open(item["path"]).convert("RGB"), item.get("box"))
    if item.get("crop_out"):
        image.save(item["crop_out"], quality=90)
    return image


def main():
    request = json.loads(sys.stdin.buffer.read())
    device = pick_device()
    model, _, preprocess = open_clip.create_model_and_transforms(MODEL)
    model = model.to(device).eval()
    vectors, batch = {}, {}

    def encode():
        if not batch:
            return
        with torch.no_grad():
            images = torch.stack(list(batch.values())).to(device)
            found = model.encode_image(images, normalize=True).float().cpu().tolist()
        for key, vector in zip(batch, found):
            vectors[key] = [round(number, 6) for number in vector]
        batch.clear()

    for item in request.get("items") or []:
        try:
            image = read_image(item)
        except Exception as error:
            print(f"{item.get('key')}: {error}", file=sys.stderr)
            continue
        batch[item["key"]] = preprocess(image)
        if len(batch) == BATCH:
            encode()
    encode()
    answers.write(json.dumps(vectors))
    answers.flush()


main()
