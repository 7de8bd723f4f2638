"""A torch that only knows where it could compute."""

import contextlib
from types import SimpleNamespace

__version__ = "2.8.0"
backends = SimpleNamespace(mps=SimpleNamespace(is_available=lambda: False))
cuda = SimpleNamespace(is_available=lambda: False)
no_grad = contextlib.nullcontext


class Pictures(list):
    def to(self, device):
        return self


stack = Pictures
