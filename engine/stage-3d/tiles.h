// Finds the instances that may touch each tile of the screen.
#pragma once

#include "stage-3d/instances.h"

namespace stage {

struct TileGrid {
    uint32_t columns, rows;
    int column_shift, row_shift;  // from sixteenths of a pixel to tiles

    size_t count() const { return size_t(columns) * rows; }
};
// Makes tiles whose sides are these powers of two.
TileGrid tile_grid(uint32_t width, uint32_t height, int width_power, int height_power);
inline TileGrid shader_tiles(uint32_t width, uint32_t height) {
    return tile_grid(width, height, 3, 3);
}

struct TileRange {
    int32_t left, top, right, bottom;  // includes the last column and row

    bool empty() const { return left > right || top > bottom; }
    uint64_t count() const { return empty() ? 0 : uint64_t(right - left + 1) * uint64_t(bottom - top + 1); }
};
TileRange tiles_of_instance(const TileGrid& grid, const Instance& instance);
uint64_t count_tile_entries(const TileGrid& grid, std::span<const Instance> instances);

// A single array in the form that the shader reads: entry t is where the list of tile t starts in this same
// array, and entry t + 1 is where it ends. Each list is in the order of the instances. If `wide` is given,
// instances that touch more than `widest` tiles go there instead.
using TileLists = RawVector<uint32_t>;
TileLists build_tile_lists(const TileGrid& grid, std::span<const Instance> instances,
                           std::vector<uint32_t>* wide = nullptr, uint64_t widest = 0);

// Whether the instances are in drawing order already.
bool sorted_far_to_near(std::span<const double> depths);
// Puts the farthest first. Instances at the same depth keep their order.
void sort_by_depth(std::span<uint32_t> list, std::span<const double> depths);

}  // namespace stage
