"""Vectors of pictures as the stand-in for PIL reads them: their size, and a number for what they show."""

import math

import model_hub


class Numbers(list):
    def float(self):
        return self

    def cpu(self):
        return self

    def tolist(self):
        return list(self)


class Model:
    def to(self, device):
        return self

    def eval(self):
        return self

    def encode_image(self, pictures, normalize):
        assert normalize and len(pictures) <= 16
        return Numbers([math.cos(shown / 100), math.sin(shown / 100)] + [0.0] * 766 for shown in pictures)


def create_model_and_transforms(name):
    model_hub.load(name)
    return Model(), None, lambda image: image.shown
