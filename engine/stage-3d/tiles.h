// For each tile of the screen, the instances that may touch it.
#pragma once

#include "stage-3d/instances.h"

namespace stage {

struct TileGrid {
    uint32_t columns, rows;
    int column_shift, row_shift;  // from sixteenths of a pixel to tiles

    size_t count() const { return size_t(columns) * rows; }
};
// Tiles whose sides are these powers of two.
TileGrid tile_grid(uint32_t width, uint32_t height, int width_power, int height_power);
inline TileGrid shader_tiles(uint32_t width, uint32_t height) {
    return tile_grid(width, height, 3, 3);
}

struct TileRange {
    int32_t left, top, right, bottom;  // the last column and row are within

    bool empty() const { return left > right || top > bottom; }
    uint64_t count() const { return empty() ? 0 : uint64_t(right - left + 1) * uint64_t(bottom - top + 1); }
};
TileRange tiles_of_instance(const TileGrid& grid, const Instance& instance);
uint64_t count_tile_entries(const TileGrid& grid, std::span<const Instance> instances);

// One array, as the shader reads it: entry t is where the list of tile t starts in this very array, and t + 1
// where it ends. Each list is in the order of the instances. Those that touch more than `widest` tiles go to
// `wide` instead, if it is given.
using TileLists = RawVector<uint32_t>;
TileLists build_tile_lists(const TileGrid& grid, std::span<const Instance> instances,
                           std::vector<uint32_t>* wide = nullptr, uint64_t widest = 0);

// Whether the instances stand in drawing order already.
bool sorted_far_to_near(std::span<const double> depths);
// The farthest first; those of one depth keep their order.
void sort_by_depth(std::span<uint32_t> list, std::span<const double> depths);

}  // namespace stage
