// From lines to coverage and from coverage to pixels. Included where simd.h compiles for one instruction set.
#include "stage-paint/raster/rows.h"

namespace stage::raster::SIMD_SET {

// --- Lines to cells

// The cells of one row.
template <class Sum>
struct RowCells {
    Sum* changes;
    uint64_t* touched;

    SIMD_INLINE void touch(int32_t first, int32_t last) {
        const uint32_t from = uint32_t(first) >> 4, to = uint32_t(last) >> 4;
        touched[from >> 6] |= uint64_t(1) << (from & 63);
        touched[to >> 6] |= uint64_t(1) << (to & 63);
    }
};

// The cells of one outline in the rows of a canvas. They begin at its left side and lie as close together as
// its width allows, so that the many small outlines share memory that is at hand.
template <class Sum>
struct AreaCells {
    int32_t left, top;
    int32_t stride, words;
    RowCells<Sum> first;

    AreaCells(Sum* changes, Cells& cells, const Box& outline, int32_t first_row)
        : left(outline.left & ~(group_pixels - 1)),
          top(first_row),
          stride((outline.right - left + 3 * group_pixels - 1) & ~(group_pixels - 1)),
          words(stride / group_pixels / 64 + 1),
          first{changes, cells.touched.data()} {}

    SIMD_INLINE RowCells<Sum> row(int32_t y) const {
        return {first.changes + ptrdiff_t(y - top) * stride, first.touched + ptrdiff_t(y - top) * words};
    }
};

// A line through one row over more than two pixels. `steepness` is |dy / dx|.
template <class Sum>
__attribute__((noinline)) void add_flat(RowCells<Sum> row, int32_t low, int32_t high, int32_t dy,
                                        float steepness) {
    int32_t x = low >> unit_bits;
    const int32_t last = high >> unit_bits, from = low & (unit - 1), to = high & (unit - 1);
    for (int32_t group = x >> 4; group <= (last + 1) >> 4; ++group)
        row.touched[group >> 6] |= uint64_t(1) << (group & 63);
    const int32_t height = std::abs(dy), sign = dy < 0 ? -1 : 1;
    const int32_t rise =
        int32_t(steepness * 0x1p22f);  // for each unit to the right, with 22 bits behind the point
    int32_t reached = (unit - from) * rise;
    int32_t done = std::min(reached >> 22, height);
    row.changes[x] += sign * done * (unit - from);
    int32_t carried = sign * done * (unit + from);
    for (++x; x < last; ++x) {
        reached += rise * unit;
        const int32_t now = std::min(reached >> 22, height), part = sign * (now - done) * unit;
        row.changes[x] += carried + part;
        carried = part;
        done = now;
    }
    const int32_t rest = sign * (height - done);
    row.changes[x] += carried + rest * (2 * unit - to);
    row.changes[x + 1] += rest * to;
}

// A line through one row.
template <class Sum>
SIMD_INLINE void add_run(RowCells<Sum> row, int32_t xa, int32_t xb, int32_t dy, float steepness) {
    const int32_t low = std::min(xa, xb), high = std::max(xa, xb);
    const int32_t x = low >> unit_bits, from = low & (unit - 1), to = high - (x << unit_bits);
    if (to > 2 * unit) return add_flat(row, low, high, dy, steepness);
    // The part in the second pixel covers a corner less of that pixel and more of the first.
    const int32_t over = std::max(to - unit, 0);
    const int32_t size = int32_t(float(over * over) * steepness), corner = dy < 0 ? -size : size;
    const int32_t before = dy * (from + to);
    row.changes[x] += dy * (2 * unit) - before + corner;
    row.changes[x + 1] += before - 2 * corner;
    row.changes[x + 2] += corner;
    row.touch(x, x + 1 + (over > 0));
}

// The part of the line in the rows from `top` to `bottom`, in units.
template <class Sum>
SIMD_INLINE void add_line(const Line& line, int32_t top, int32_t bottom, const AreaCells<Sum>& cells) {
    int32_t y = std::max(line.y, top);
    const int32_t end = std::min(line.y + std::abs(line.dy), bottom);
    if (y >= end) return;
    const int64_t step = line.step;
    const float steepness = line.steepness;
    // The x in units with 32 bits behind the point, and half a unit to round.
    int64_t x = (int64_t(line.x - cells.left * unit) << 32) + step * (y - line.y) + (int64_t(1) << 31);
    int32_t row_end = (y & ~(unit - 1)) + unit;
    RowCells<Sum> row = cells.row(y >> unit_bits);
    const int32_t sign = line.dy >> 31;
    do {
        const int32_t stop = std::min(row_end, end), dy = stop - y;
        const int64_t next = x + step * dy;
        add_run(row, int32_t(x >> 32), int32_t(next >> 32), (dy ^ sign) - sign, steepness);
        row.changes += cells.stride;
        row.touched += cells.words;
        row_end += unit;
        x = next;
        y = stop;
    } while (y < end);
}

template <class Sum>
__attribute__((noinline)) void add_lines(const Outline& outline, int32_t top, int32_t bottom,
                                         AreaCells<Sum> cells) {
    for (const Line& line : outline.in_band(top / (band_rows * unit))) add_line(line, top, bottom, cells);
}

// As add_lines, but counts in 64 bits. More than one turn around a pixel is the same as one, so what is left
// fits into 32.
__attribute__((noinline)) void add_many_lines(const Outline& outline, int32_t top, int32_t bottom,
                                              Cells& cells, const AreaCells<int32_t>& area) {
    constexpr int64_t full = 2 * unit * unit;
    const AreaCells<int64_t> sums(cells.long_changes.data(), cells, outline.box, area.top);
    add_lines(outline, top, bottom, sums);
    for (int32_t y = top >> unit_bits; y < (bottom + unit - 1) >> unit_bits; ++y) {
        const RowCells<int64_t> from = sums.row(y);
        const RowCells<int32_t> to = area.row(y);
        int64_t sum = 0;
        int32_t before = 0;
        for (int32_t x = 0; x < area.stride; ++x) {
            sum += std::exchange(from.changes[x], 0);
            const int32_t now = int32_t(std::clamp(sum, -full, full));
            to.changes[x] = now - before;
            before = now;
        }
        for (int32_t group = 0; group < area.stride / group_pixels; ++group)
            to.touched[group >> 6] |= uint64_t(1) << (group & 63);
    }
}

// --- Cells to coverage

// A winding number times twice the area of a pixel becomes a coverage from 0 to 65535, without a branch on
// the rule.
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

template <class Brush>
SIMD_INLINE void sweep_row(const AreaCells<int32_t>& area, const Winding& winding, RowCells<int32_t> cells,
                           Row row, Brush& brush) {
    Ints sum = {};  // in all lanes, that up to the last pixel
    int32_t x = row.left;
    for (int32_t word = 0; word < area.words; ++word) {
        uint64_t bits = cells.touched[word];
        cells.touched[word] = 0;
        for (; bits; bits &= bits - 1) {
            int32_t* changes = cells.changes + (word * 64 + std::countr_zero(bits)) * group_pixels;
            const int32_t at = area.left + int32_t(changes - cells.changes);
            if (at > x) row.even(x, std::min(at, row.right), winding.coverage(sum[0]), brush);
            // Also where nobody sees it: the sum goes on, and the cells must be zero in the end.
            Ints sums[group_pixels / lanes];
            for (int32_t i = 0; i < group_pixels / lanes; ++i) {
                sums[i] = running_sum(load<Ints>(changes + i * lanes)) + sum;
                store(changes + i * lanes, Ints{});
                sum = last_lane(sums[i]);
            }
            row.group(at, [&](uint32_t* pixels) {
                for (int32_t i = 0; i < group_pixels / lanes; ++i)
                    brush.mixed(pixels + i * lanes, at + i * lanes, winding.coverage(sums[i]));
            });
            x = std::max(at + group_pixels, row.left);
        }
    }
    if (x < row.right) row.even(x, row.right, winding.coverage(sum[0]), brush);
}

// Draws the outline's part of a canvas that has the rows of one band, or fewer.
template <class Brush>
SIMD_INLINE void sweep(const Outline& outline, Cells& cells, const Canvas& canvas, Brush& brush) {
    const int32_t top = std::max(outline.box.top, canvas.box.top),
                  bottom = std::min(outline.box.bottom, canvas.box.bottom);
    const AreaCells<int32_t> area(cells.changes.data(), cells, outline.box, top);
    if (outline.even_odd || outline.line_count <= most_lines_of_32_bits)
        add_lines(outline, top * unit, bottom * unit, area);
    else
        add_many_lines(outline, top * unit, bottom * unit, cells, area);
    const Winding winding(outline.even_odd);
    for (int32_t y = top; y < bottom; ++y) {
        brush.row(y);
        sweep_row(area, winding, area.row(y), canvas_row(canvas, y), brush);
    }
}

}  // namespace stage::raster::SIMD_SET
