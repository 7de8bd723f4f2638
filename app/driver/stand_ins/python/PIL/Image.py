"""Pictures whose files only say how large they are and what they show: "1000 500 7". Others are as large as they have
bytes, and show the number of those."""

import pathlib


class Image:
    def __init__(self, size, shown):
        self.size, self.shown = size, shown

    def convert(self, mode):
        return self

    def crop(self, box):
        left, top, right, bottom = box
        return Image((right - left, bottom - top), self.shown)

    def save(self, path, quality):
        pathlib.Path(path).write_text(f"{self.size[0]} {self.size[1]} {self.shown}")


def open(path):
    data = pathlib.Path(path).read_bytes()
    words = data[:100].split()
    if len(words) == 3 and all(word.isdigit() for word in words):
        width, height, shown = map(int, words)
        return Image((width, height), shown)
    return Image((len(data), len(data)), len(data))
