// From lines to coverage and from coverage to pixels. Included where simd.h compiles for one instruction set.
namespace stage::raster::SIMD_SET {

// --- Lines to cells

struct RowCells {
    int32_t* changes;
    uint64_t* touched;

    SIMD_INLINE void touch(int32_t first, int32_t last) {
        touched[first >> 10] |= uint64_t(1) << ((first >> 4) & 63);
        touched[last >> 10] |= uint64_t(1) << ((last >> 4) & 63);
    }
};

SIMD_INLINE RowCells row_cells(Cells& cells, int32_t row) {
    return {cells.changes.data() + ptrdiff_t(row) * cells.stride,
            cells.touched.data() + ptrdiff_t(row) * cells.words};
}

// A line through one row that stays within two pixels. `steepness` is |dy / dx| of the line.
SIMD_INLINE void add_steep(RowCells row, int32_t xa, int32_t xb, int32_t dy, float steepness) {
    const int32_t low = std::min(xa, xb), high = std::max(xa, xb);
    const int32_t x = low >> unit_bits, from = low & (unit - 1), to = high - (x << unit_bits);
    // The part in the second pixel covers a corner less of that pixel and more of the first.
    const int32_t over = std::max(to - unit, 0);
    const int32_t size = int32_t(float(over * over) * steepness), corner = dy < 0 ? -size : size;
    const int32_t before = dy * (from + to);
    row.changes[x] += dy * (2 * unit) - before + corner;
    row.changes[x + 1] += before - 2 * corner;
    row.changes[x + 2] += corner;
    row.touch(x, x + 1 + (over > 0));
}

// A line through one row over any number of pixels. `rise` is |dy / dx| in 1/65536.
SIMD_INLINE void add_flat(RowCells row, int32_t xa, int32_t xb, int32_t dy, int64_t rise) {
    const int32_t low = std::min(xa, xb), high = std::max(xa, xb);
    int32_t x = low >> unit_bits;
    const int32_t last = high >> unit_bits, from = low & (unit - 1), to = high & (unit - 1);
    row.touch(x, last + 1);
    for (int32_t group = (x >> 4) + 1; group <= last >> 4; ++group)
        row.touched[group >> 6] |= uint64_t(1) << (group & 63);
    if (x == last) {
        row.changes[x] += dy * (2 * unit - from - to);
        row.changes[x + 1] += dy * (from + to);
        return;
    }
    const int32_t height = std::abs(dy), sign = dy < 0 ? -1 : 1;
    int64_t reached = (unit - from) * rise;
    int32_t done = std::min(int32_t(reached >> 16), height);
    row.changes[x] += sign * done * (unit - from);
    int32_t carried = sign * done * (unit + from);
    for (++x; x < last; ++x) {
        reached += rise << unit_bits;
        const int32_t now = std::min(int32_t(reached >> 16), height), part = sign * (now - done) * unit;
        row.changes[x] += carried + part;
        carried = part;
        done = now;
    }
    const int32_t rest = sign * (height - done);
    row.changes[x] += carried + rest * (2 * unit - to);
    row.changes[x + 1] += rest * to;
}

// The part of the line in the band whose first row is at `top`, in units.
SIMD_INLINE void add_line(const Line& line, int32_t top, Cells& cells) {
    const int32_t height = std::abs(line.dy), dx = line.x1 - line.x0;
    int32_t y = std::max(line.y0, top) - top;
    const int32_t end = std::min(line.y0 + height - top, band_rows * unit);
    if (y >= end) return;
    const bool up = line.dy < 0, steep = std::abs(dx) <= height;
    const int64_t step = int64_t(double(dx) / height * 0x1p32);
    const float steepness = float(height) / float(std::max(std::abs(dx), 1));
    const int64_t rise = steep ? 0 : int64_t(steepness * 65536);
    // The x in units with 32 bits behind the point, and half a unit to round.
    int64_t x = (int64_t(line.x0) << 32) + step * (y - (line.y0 - top)) + (int64_t(1) << 31);
    for (int32_t row = y >> unit_bits; y < end; ++row) {
        const int32_t stop = std::min((row + 1) << unit_bits, end), dy = stop - y;
        const int64_t next = x + step * dy;
        const int32_t xa = int32_t(x >> 32), xb = int32_t(next >> 32);
        if (steep) add_steep(row_cells(cells, row), xa, xb, up ? -dy : dy, steepness);
        else add_flat(row_cells(cells, row), xa, xb, up ? -dy : dy, rise);
        x = next;
        y = stop;
    }
}

SIMD_INLINE void add_lines(const Outline& outline, int32_t top, Cells& cells) {
    const int32_t bottom = top + band_rows * unit;
    for (const LineChunk* chunk = outline.lines; chunk; chunk = chunk->next) {
        if (chunk->bottom <= top || chunk->top >= bottom) continue;
        for (int32_t i = 0; i < chunk->count; ++i) add_line(chunk->lines[i], top, cells);
    }
}

// --- Cells to coverage

// A winding number times twice the area of a pixel becomes a coverage from 0 to 65535, without a branch on the
// rule.
struct Winding {
    int32_t mask, fold, most;

    explicit Winding(bool even_odd)
        : mask(even_odd ? 4 * unit * unit - 1 : 0x7fffffff),
          fold(even_odd ? -1 : 0),
          most(even_odd ? 4 * unit * unit - 1 : 2 * unit * unit - 1) {}

    SIMD_INLINE uint32_t coverage(int32_t winding) const {
        const int32_t folded = std::abs(winding) & mask;
        return uint32_t(std::min(folded, most - (folded & fold))) >> 1;
    }
    SIMD_INLINE Pixels coverage(Ints winding) const {
        const Ints folded = (winding < 0 ? -winding : winding) & mask;
        return Pixels(lesser(folded, most - (folded & fold))) >> 1;
    }
};

// --- Coverage to pixels

// Calls the brush for all of one row's pixels that are covered, in whole groups:
//   brush.even(pixels, x, count, coverage)   count pixels with the same coverage
//   brush.mixed(pixels, x, coverages)        one vector of pixels, each with its own
// A group that runs over the canvas' right border is drawn beside it and copied back.
template <class Brush>
SIMD_INLINE void sweep_row(RowCells row, int32_t first_word, int32_t last_word, const Winding& winding,
                           uint32_t* pixels, int32_t left, int32_t right, Brush& brush) {
    Ints sum = {};  // in all lanes, that up to the last pixel
    const int32_t whole = right & ~(group_pixels - 1);
    int32_t x = left;
    const auto beside = [&](int32_t from, auto&& draw) {
        uint32_t rest[group_pixels] = {};
        std::copy_n(pixels + (from - left), right - from, rest);
        draw(rest);
        std::copy_n(rest, right - from, pixels + (from - left));
    };
    const auto even = [&](int32_t to) {
        const uint32_t coverage = winding.coverage(sum[0]);
        if (coverage == 0) return;
        const int32_t stop = std::min(to, whole);
        if (x < stop) brush.even(pixels + (x - left), x, stop - x, coverage);
        if (to > whole) beside(whole, [&](uint32_t* rest) { brush.even(rest, whole, group_pixels, coverage); });
    };
    const auto mixed = [&](int32_t at, uint32_t* to) {
        for (int32_t i = 0; i < group_pixels; i += lanes) {
            int32_t* changes = row.changes + at + i;
            const Ints sums = running_sum(load<Ints>(changes)) + sum;
            store(changes, Ints{});
            sum = last_lane(sums);
            brush.mixed(to + i, at + i, winding.coverage(sums));
        }
    };
    for (int32_t word = first_word; word <= last_word; ++word) {
        uint64_t bits = row.touched[word];
        row.touched[word] = 0;
        while (bits) {
            const int32_t at = (word * 64 + std::countr_zero(bits)) * group_pixels;
            bits &= bits - 1;
            if (at > x) even(std::min(at, right));
            if (at >= left && at < whole) {
                mixed(at, pixels + (at - left));
            } else if (at >= left && at < right) {
                beside(at, [&](uint32_t* rest) { mixed(at, rest); });
            } else {
                uint32_t nothing[group_pixels] = {};
                mixed(at, nothing);
            }
            x = std::max(at + group_pixels, left);
        }
    }
    if (x < right) even(right);
}

// Draws the outline's part of one band.
template <class Brush>
SIMD_INLINE void sweep(const Outline& outline, int32_t band, Cells& cells, const Canvas& canvas,
                       Brush& brush) {
    const int32_t top = band * band_rows;
    add_lines(outline, top * unit, cells);
    const int32_t first = std::max(outline.box.top, top),
                  last = std::min(outline.box.bottom, top + band_rows);
    const int32_t first_word = outline.box.left >> 10,
                  last_word = std::min((outline.box.right + 2) >> 10, cells.words - 1);
    const Winding winding(outline.even_odd);
    for (int32_t y = first; y < last; ++y) {
        brush.begin_row(y);
        sweep_row(row_cells(cells, y - top), first_word, last_word, winding,
                  canvas.pixels + (y - canvas.box.top) * canvas.stride, canvas.box.left, canvas.box.right,
                  brush);
    }
}

}  // namespace stage::raster::SIMD_SET
