"""Just so much of numpy as the vector tools use: tables of small numbers."""

import array


class Table:
    def __init__(self, rows, width):
        self.rows, self.shape = rows, (len(rows), width)

    def tobytes(self):
        return b"".join(array.array("f", row).tobytes() for row in self.rows)


def zeros(shape, dtype):
    return Table([[0.0] * shape[1]] * shape[0], shape[1])


def ascontiguousarray(rows, dtype):
    return Table(rows, len(rows[0]))
