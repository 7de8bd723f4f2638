// Converts lines to coverage, and coverage to pixels. Included once for each instruction set.
#include "stage-paint/raster/rows.h"

namespace stage::raster::SIMD_SET {

// --- Lines to cells

// The cells of an outline in the rows of a canvas. They begin at the outline's left side and are packed as
// closely as its width allows, so that small outlines all use the same memory, which stays in the cache. Each
// row begins with the bits of the touched cells, so a loop over rows only has to move a single pointer.
template <class Sum>
struct AreaCells {
    int32_t left, top, width;
    int32_t words;  // with 64 bits each
    ptrdiff_t header, row_bytes;
    std::byte* first;

    AreaCells(std::byte* memory, const Box& outline, int32_t first_row)
        : left(outline.left & ~(group_pixels - 1)),
          top(first_row),
          width((outline.right - left + 3 * group_pixels - 1) & ~(group_pixels - 1)),
          words(width / group_pixels / 64 + 1),
          header((words * 8 + 63) & ~63),
          row_bytes(header + width * ptrdiff_t(sizeof(Sum))),
          first(memory) {}

    SIMD_INLINE std::byte* row(int32_t y) const { return first + (y - top) * row_bytes; }
    SIMD_INLINE Sum* changes(std::byte* row) const { return reinterpret_cast<Sum*>(row + header); }
    static SIMD_INLINE uint64_t* touched(std::byte* row) { return reinterpret_cast<uint64_t*>(row); }

    static SIMD_INLINE void touch(std::byte* row, int32_t x) {
        const uint32_t group = uint32_t(x) / group_pixels;
        touched(row)[group / 64] |= uint64_t(1) << group % 64;
    }
};

SIMD_INLINE int32_t with_sign(int32_t value, int32_t sign) {  // 0 or -1
    return (value ^ sign) - sign;
}

// What a line does within one row: it goes from xa to xb in units, over the height dy. `sign` is -1 if it
// goes upwards.
struct Run {
    int32_t xa, xb, dy, sign;
    float steepness;  // |dy / dx|
};

// For a line that crosses more than two pixels in a row.
template <class Sum>
__attribute__((noinline)) void add_flat_run(const AreaCells<Sum>& cells, std::byte* row, const Run& run) {
    const auto [low, high] = std::minmax(run.xa, run.xb);
    int32_t x = low >> unit_bits;
    const int32_t last = high >> unit_bits, from = low & (unit - 1), to = high & (unit - 1);
    for (int32_t at = x; at <= last + group_pixels; at += group_pixels)
        cells.touch(row, std::min(at, last + 1));
    // How high the line has risen at the right side of each pixel, with 22 bits after the binary point.
    const int32_t rise = int32_t(run.steepness * 0x1p22f);
    int32_t reached = (unit - from) * rise;
    int32_t done = std::min(reached >> 22, run.dy);
    Sum* changes = cells.changes(row);
    changes[x] += with_sign(done * (unit - from), run.sign);
    int32_t carried = done * (unit + from);
    for (++x; x < last; ++x) {
        reached += rise * unit;
        const int32_t now = std::min(reached >> 22, run.dy), part = (now - done) * unit;
        changes[x] += with_sign(carried + part, run.sign);
        carried = part;
        done = now;
    }
    const int32_t rest = run.dy - done;
    changes[x] += with_sign(carried + rest * (2 * unit - to), run.sign);
    changes[x + 1] += with_sign(rest * to, run.sign);
}

template <class Sum>
SIMD_INLINE void add_run(const AreaCells<Sum>& cells, std::byte* row, const Run& run) {
    // Avoids a branch, since lines may lean to either side.
    const int32_t way = run.xb - run.xa, back = way & (way >> 31), low = run.xa + back, high = run.xb - back;
    const int32_t x = low >> unit_bits, from = low & (unit - 1), to = high - (x << unit_bits);
    if (to > 2 * unit) return add_flat_run(cells, row, run);
    // The part in the second pixel covers that pixel less a corner, and more of the first one.
    const int32_t over = std::max(to - unit, 0), dy = with_sign(run.dy, run.sign);
    const int32_t corner = with_sign(int32_t(float(over * over) * run.steepness), run.sign);
    const int32_t before = dy * (from + to);
    Sum* changes = cells.changes(row) + x;
    changes[0] += dy * (2 * unit) - before + corner;
    changes[1] += before - 2 * corner;
    changes[2] += corner;
    cells.touch(row, x);
    cells.touch(row, x + 1 + (over > 0));
}

// Adds the part of the line in the rows from `top` to `bottom`, in units.
template <class Sum>
SIMD_INLINE void add_line(const Line& line, int32_t top, int32_t bottom, const AreaCells<Sum>& cells) {
    int32_t y = std::max(line.y, top);
    const int32_t end = std::min(line.y + std::abs(line.dy), bottom);
    if (y >= end) return;
    const int64_t step = line.step;
    // x in units, with 32 bits after the binary point, plus half a unit for rounding.
    int64_t x = (int64_t(line.x - cells.left * unit) << 32) + step * (y - line.y) + (int64_t(1) << 31);
    int32_t row_end = (y & ~(unit - 1)) + unit;
    std::byte* row = cells.row(y >> unit_bits);
    do {
        const int32_t stop = std::min(row_end, end), dy = stop - y;
        const int64_t next = x + step * dy;
        add_run(cells, row, {int32_t(x >> 32), int32_t(next >> 32), dy, line.dy >> 31, line.steepness});
        row += cells.row_bytes;
        row_end += unit;
        x = next;
        y = stop;
    } while (y < end);
}

template <class Sum>
__attribute__((noinline)) void add_lines(const Outline& outline, int32_t top, int32_t bottom,
                                         const AreaCells<Sum>& area) {
    const AreaCells<Sum> cells = area;  // a copy, which the loop's writes can't change
    for (const Line& line : outline.in_band(top / (band_rows * unit))) add_line(line, top, bottom, cells);
}

// Does the same as add_lines, but counts in 64 bits. Several turns around a pixel give the same result as
// one, so the result fits into 32 bits.
__attribute__((noinline)) void add_many_lines(const Outline& outline, int32_t top, int32_t bottom,
                                              std::byte* memory, const AreaCells<int32_t>& area) {
    constexpr int64_t full = 2 * unit * unit;
    const AreaCells<int64_t> sums(memory, outline.box, area.top);
    add_lines(outline, top, bottom, sums);
    for (int32_t y = top >> unit_bits; y < (bottom + unit - 1) >> unit_bits; ++y) {
        std::byte *from = sums.row(y), *to = area.row(y);
        int64_t sum = 0;
        int32_t before = 0;
        for (int32_t x = 0; x < area.width; ++x) {
            sum += std::exchange(sums.changes(from)[x], 0);
            const int32_t now = int32_t(std::clamp(sum, -full, full));
            area.changes(to)[x] = now - before;
            before = now;
        }
        for (int32_t word = 0; word < area.words; ++word)
            area.touched(to)[word] = std::exchange(sums.touched(from)[word], 0);
    }
}

// --- Cells to coverage

// Converts a winding number, multiplied by twice the area of a pixel, to a coverage from 0 to 65535. Avoids a
// branch for the fill rule.
struct Winding {
    int32_t mask, fold, most;
    uint32_t flip;

    explicit Winding(const Outline& outline)
        : mask(outline.even_odd ? 4 * unit * unit - 1 : 0x7fffffff),
          fold(outline.even_odd ? -1 : 0),
          most(outline.even_odd ? 4 * unit * unit - 1 : 2 * unit * unit - 1),
          flip(outline.inverse ? 0xffff : 0) {}

    SIMD_INLINE uint32_t coverage(int32_t winding) const {
        const int32_t folded = std::abs(winding) & mask;
        return uint32_t(std::min(folded, most - (folded & fold))) >> 1 ^ flip;
    }
    SIMD_INLINE Pixels coverage(Ints winding) const {
        const Ints folded = (winding < 0 ? -winding : winding) & mask;
        return Pixels(lesser(folded, most - (folded & fold))) >> 1 ^ flip;
    }
};

// --- Coverage to pixels

template <class Brush>
SIMD_INLINE void sweep_row(const AreaCells<int32_t>& area, std::byte* cells, const Winding& winding, Row row,
                           Brush& brush) {
    Ints sum = {};  // the sum up to the last pixel, in all lanes
    int32_t x = row.left;
    for (int32_t word = 0; word < area.words; ++word) {
        uint64_t bits = std::exchange(area.touched(cells)[word], 0);
        for (; bits; bits &= bits - 1) {
            const int32_t place = (word * 64 + std::countr_zero(bits)) * group_pixels, at = area.left + place;
            if (at > x) row.even(x, std::min(at, row.right), winding.coverage(sum[0]), brush);
            // Done even if the pixels are invisible, since the sum must continue and the cells must be zero
            // in the end.
            Ints sums[group_pixels / lanes];
            int32_t* changes = area.changes(cells) + place;
            for (int32_t i = 0; i < group_pixels / lanes; ++i) {
                sums[i] = running_sum(load<Ints>(changes + i * lanes)) + sum;
                store(changes + i * lanes, Ints{});
                sum = from_lane(sums[i], lanes - 1);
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

// Draws the outline's part of a canvas that has at most the rows of one band.
template <class Brush>
SIMD_INLINE void sweep(const Outline& outline, Cells& cells, const Canvas& canvas, Brush& brush) {
    const int32_t top = std::max(outline.box.top, canvas.box.top),
                  bottom = std::min(outline.box.bottom, canvas.box.bottom);
    const AreaCells<int32_t> area(cells.memory.data(), outline.box, top);
    if (may_turn_often(outline))
        add_many_lines(outline, top * unit, bottom * unit, cells.long_memory.data(), area);
    else
        add_lines(outline, top * unit, bottom * unit, area);
    const Winding winding(outline);
    for (int32_t y = top; y < bottom; ++y) {
        brush.row(y);
        sweep_row(area, area.row(y), winding, canvas_row(canvas, y), brush);
    }
}

}  // namespace stage::raster::SIMD_SET
