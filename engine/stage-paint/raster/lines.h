// Converts outlines to lines whose coordinates are whole 1/256 pixels, from which coverage is computed.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>

#include "curve/flatten.h"
#include "stage-paint/raster/memory.h"

namespace stage::raster {

constexpr int unit_bits = 8;
constexpr int unit = 1 << unit_bits;  // per pixel

// Whole pixels; `right` and `bottom` are outside.
struct Box {
    int32_t left = 0, top = 0, right = 0, bottom = 0;

    bool operator==(const Box&) const = default;
    bool empty() const { return left >= right || top >= bottom; }
    int32_t width() const { return right - left; }
    int32_t height() const { return bottom - top; }
    Box common(const Box& o) const {
        return {std::max(left, o.left), std::max(top, o.top), std::min(right, o.right),
                std::min(bottom, o.bottom)};
    }
    Box joined(const Box& o) const {
        if (empty()) return o;
        if (o.empty()) return *this;
        return {std::min(left, o.left), std::min(top, o.top), std::max(right, o.right),
                std::max(bottom, o.bottom)};
    }
};

// Goes from its upper end (x, y) down by |dy|. If dy is negative, the path went upwards. Never horizontal.
struct Line {
    int32_t x, y, dy;
    float steepness;  // |dy / dx|
    int64_t step;     // dx / |dy|, with 32 bits after the binary point
};

// Drawing is divided into bands with this many rows, each drawn by one thread.
constexpr int band_rows = 16;

struct Outline {
    // The lines from starts[i] to starts[i + 1] reach into band i, counted from the band with the first row
    // of the box. Without `starts`, any line may reach into any band.
    const Line* lines = nullptr;
    const int32_t* starts = nullptr;
    int32_t line_count = 0;
    bool even_odd = false;
    bool inverse = false;  // covers everything in the box that isn't inside the lines
    Box box;               // nothing is covered outside it

    std::span<const Line> in_band(int32_t band) const {
        if (!starts) return {lines, size_t(line_count)};
        const int32_t* start = starts + (band - box.top / band_rows);
        return {lines + start[0], lines + start[1]};
    }
};

// The area of a path in pixels of the region. Open subpaths count as closed. Lines outside the region are
// left out unless they affect the inside. Returns nothing if a point isn't finite.
std::optional<Outline> outline_path(PathView path, const Affine& to_pixels, FillRule rule, const Box& region,
                                    Supply& supply);
// The area inside closed polylines, in pixels.
Outline outline_polylines(const Polylines& lines, FillRule rule, const Box& region, Supply& supply);
// The part of the region that is outside the path.
std::optional<Outline> outline_outside(PathView path, const Affine& to_pixels, FillRule rule,
                                       const Box& region, Supply& supply);

}  // namespace stage::raster
