"""Models come from the network once, and are kept beside this file."""

import os
import sys


def load(name):
    print("loading", name)  # on standard output, as libraries do
    kept = os.path.join(os.path.dirname(__file__), name.replace("/", "--") + ".model")
    if not os.path.exists(kept):
        if os.environ.get("HF_HUB_OFFLINE") == "1":
            sys.exit(f"{name} isn't kept, and the network is off")
        open(kept, "w").close()
