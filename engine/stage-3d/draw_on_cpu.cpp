// Does the cloud shader's work on all cores, for machines whose only GPU is a software driver.
#include <algorithm>
#include <cstring>

#include "base/parallel.h"
#include "base/simd.h"
#include "stage-3d/draw.h"
#include "stage-3d/tiles.h"

namespace stage {
namespace {

// Tiles are small enough for the fastest cache and large enough that most points fit into one.
constexpr int width_power = 6, height_power = 5;
constexpr int tile_width = 1 << width_power, tile_height = 1 << height_power;
// Anything that covers more tiles goes to a list that every tile looks through, as it would fill theirs.
constexpr uint64_t widest = 16;

struct PixelBox {
    int left, top, right, bottom;
};

struct Tile {
    int x, y, width, height;  // on the screen
    // The sums for each channel. Eight pixels are handled at once, which may go beyond the right border.
    alignas(64) uint32_t sums[4][tile_height][tile_width + 8] = {};

    uint32_t* at(int channel, int x, int y) { return &sums[channel][y][x]; }
    const uint32_t* at(int channel, int x, int y) const { return &sums[channel][y][x]; }

    // The pixels that the shader's rectangle would cover, cut to this tile.
    PixelBox touched(const Instance& s) const {
        const bool sprite = s.kind & SpriteBit;
        const int extent = sprite ? 2 * s.radius : s.radius + 8;
        const int32_t* other = sprite ? s.a : s.b;
        auto low = [&](int axis) { return (std::min(s.a[axis], other[axis]) - extent) >> 4; };
        auto high = [&](int axis) { return (std::max(s.a[axis], other[axis]) + extent + 15) >> 4; };
        return {std::max(low(0) - x, 0), std::max(low(1) - y, 0), std::min(high(0) - x, width),
                std::min(high(1) - y, height)};
    }
};

// The columns that a line crosses within some rows. The bounding box of a slanted line is far larger.
class LineBand {
  public:
    explicit LineBand(const Instance& s) : s_(s), aslant_(std::abs(s.dir[1]) > 1024) {
        if (!aslant_) return;
        slope_ = double(s.dir[0]) / s.dir[1];
        reach_ = (s.radius + 8 + rounding) * 65536.0 / std::abs(s.dir[1]);
    }

    // Between the rows `top` and `bottom`, both included, and within the box.
    std::pair<int, int> columns(const Tile& tile, const PixelBox& box, int top, int bottom) const {
        if (!aslant_) return {box.left, box.right};
        const double a = axis_at(tile.y + top), b = axis_at(tile.y + bottom);
        const double left = (std::min(a, b) - reach_) / 16 - tile.x,
                     right = (std::max(a, b) + reach_) / 16 - tile.x;
        return {int(std::max<double>(box.left, left - 1)), int(std::min<double>(box.right, right + 1))};
    }

  private:
    static constexpr int rounding = 4;  // in the shader's distances

    double axis_at(int row) const { return s_.a[0] + (16 * row + 8 - s_.a[1]) * slope_; }

    const Instance& s_;
    bool aslant_;
    double slope_ = 0, reach_ = 0;
};

struct TileWork {
    std::array<std::span<const uint32_t>, 2> lists;
    const Instance* instances;
    bool normal;
    const uint16_t* atlas;
    uint32_t atlas_width;
};

#pragma GCC diagnostic ignored "-Wpsabi"  // the templates are instantiated at the end of this file
#define SIMD_FILE "stage-3d/tile_loops.inc"
#include "base/simd_sets.inc"

void draw_tile(const TileWork& work, Tile& tile, uint16_t* to, uint32_t stride) {
    SIMD_CHOOSE(draw_tile)(work, tile, to, stride);
}

}  // namespace

Result<Picture, ThreeDError> draw_cloud_on_cpu(CloudRenderer& renderer, const CloudPicture& picture) {
    PixelBytes atlas;
    if (picture.atlas) atlas = TRY(picture.atlas.pixels(*renderer.gpu));
    const auto& [instances, depths] = picture.list;
    const TileGrid grid = tile_grid(picture.width, picture.height, width_power, height_power);
    std::vector<uint32_t> wide;  // unordered: only used for colours that are added up
    TileLists lists = build_tile_lists(grid, instances, picture.normal ? nullptr : &wide, widest);
    const bool sorted = !picture.normal || sorted_far_to_near(depths);

    auto memory = create_pixel_memory(*renderer.gpu, size_t(picture.width) * picture.height * 8);
    auto* pixels = reinterpret_cast<uint16_t*>(memory.get());
    parallel_for(grid.count(), [&](size_t i) {
        const std::span list = std::span(lists).subspan(lists[i], lists[i + 1] - lists[i]);
        if (!sorted) sort_by_depth(list, depths);
        const uint32_t x = uint32_t(i % grid.columns) * tile_width;
        const uint32_t y = uint32_t(i / grid.columns) * tile_height;
        uint16_t* to = pixels + (size_t(y) * picture.width + x) * 4;
        Tile tile{int(x), int(y), int(std::min<uint32_t>(tile_width, picture.width - x)),
                  int(std::min<uint32_t>(tile_height, picture.height - y))};
        draw_tile({{list, wide},
                   instances.data(),
                   picture.normal,
                   reinterpret_cast<const uint16_t*>(atlas.get()),
                   picture.atlas ? picture.atlas.width() : 0},
                  tile, to, picture.width);
    });
    return Picture(std::move(memory), picture.width, picture.height, PixelRepresentation::LinearPremul16F);
}

}  // namespace stage
