/*
 * Finds the tiles that each instance may touch and gathers the instances of each tile into a
 * single array. Counting and building share tiles_of_instance, so a total counted beforehand fits
 * the lists, unless wide instances are kept apart. Building takes two passes over the same blocks:
 * one counts, the other writes to places reserved from those counts. The depth functions put such
 * lists into drawing order.
 */
#include "stage-3d/tiles.h"

#include <algorithm>
#include <atomic>

#include "base/parallel.h"

namespace stage {
namespace {

// How many instances a thread takes at a time.
constexpr size_t grain = 16384;

template <class Body>
void each_tile(const TileGrid& grid, const TileRange& range, const Body& body) {
    for (int32_t row = range.top; row <= range.bottom; ++row)
        for (int32_t column = range.left; column <= range.right; ++column)
            body(size_t(row) * grid.columns + column);
}

}  // namespace

TileGrid tile_grid(uint32_t width, uint32_t height, int width_power, int height_power) {
    auto tiles = [](uint32_t size, int power) { return (size + (1u << power) - 1) >> power; };
    // Rounds up, so 203 pixels make 26 tiles of 8. The extra 4 in the shifts is for sixteenths of
    // a pixel: such a tile is 128 units wide.
    return {tiles(width, width_power), tiles(height, height_power), width_power + 4, height_power + 4};
}

TileRange tiles_of_instance(const TileGrid& grid, const Instance& instance) {
    const bool sprite = instance.kind & SpriteBit;
    // A sprite's b is a place in the atlas, so only a counts on the screen. Other kinds get half a
    // pixel beyond their radius.
    const int32_t extent = sprite ? 2 * instance.radius : instance.radius + 8;
    const int32_t* other = sprite ? instance.a : instance.b;
    auto low = [&](int axis) { return std::min(instance.a[axis], other[axis]) - extent; };
    auto high = [&](int axis) { return std::max(instance.a[axis], other[axis]) + extent; };
    if (high(0) < 0 || high(1) < 0) return {0, 0, -1, -1};
    // Beyond the right or bottom edge, the start passes the clamped end, so the range is empty.
    return {std::max(0, low(0)) >> grid.column_shift, std::max(0, low(1)) >> grid.row_shift,
            std::min(int32_t(grid.columns) - 1, high(0) >> grid.column_shift),
            std::min(int32_t(grid.rows) - 1, high(1) >> grid.row_shift)};
}

uint64_t count_tile_entries(const TileGrid& grid, std::span<const Instance> instances) {
    std::atomic<uint64_t> total = 0;
    parallel_ranges(instances.size(), grain, [&](size_t begin, size_t end) {
        // Summed locally, so that threads touch the shared total once per range.
        uint64_t sum = 0;
        for (size_t i = begin; i < end; ++i) sum += tiles_of_instance(grid, instances[i]).count();
        total += sum;
    });
    return total;
}

// Positions have 32 bits, so the starts and entries together must stay below 2^32.
TileLists build_tile_lists(const TileGrid& grid, std::span<const Instance> instances,
                           std::vector<uint32_t>* wide, uint64_t widest) {
    const size_t tiles = grid.count();
    auto listed = [&](const TileRange& range) { return !wide || range.count() <= widest; };

    // Each block of instances is counted separately, so it knows where its own entries go.
    const size_t blocks = std::clamp<size_t>(instances.size() / grain, 1, parallel_threads());
    // Blocks meet without gaps: 40000 instances on 8 threads make two blocks, split at 20000.
    auto block_begin = [&](size_t block) { return instances.size() * block / blocks; };
    std::vector<std::vector<uint32_t>> cursors(blocks), too_wide(wide ? blocks : 0);
    parallel_for(blocks, [&](size_t block) {
        std::vector<uint32_t>& counts = cursors[block];
        counts.resize(tiles);
        for (size_t i = block_begin(block); i < block_begin(block + 1); ++i) {
            const TileRange range = tiles_of_instance(grid, instances[i]);
            if (listed(range))
                each_tile(grid, range, [&](size_t tile) { ++counts[tile]; });
            else
                too_wide[block].push_back(uint32_t(i));
        }
    });
    // Joined in block order, which keeps the indices ascending. Without `wide` there is nothing to
    // loop over.
    for (const auto& some : too_wide) wide->insert(wide->end(), some.begin(), some.end());

    TileLists lists(tiles + 1);
    uint32_t at = uint32_t(tiles + 1);
    for (size_t tile = 0; tile < tiles; ++tile) {
        lists[tile] = at;
        // Swaps each count for the place where that block starts writing. If two blocks count 2
        // and 3 for a tile and `at` is 10, their cursors become 10 and 12, and the next tile
        // starts at 15.
        for (auto& counts : cursors) at += std::exchange(counts[tile], at);
    }
    lists[tiles] = at;
    // Keeps the starts; the new entries hold no values until the next pass.
    lists.resize(at);

    // Must use the same blocks and the same filter as the counting pass. Each block then fills
    // only its own places, so threads need no locks, and lower indices come first.
    parallel_for(blocks, [&](size_t block) {
        for (size_t i = block_begin(block); i < block_begin(block + 1); ++i) {
            const TileRange range = tiles_of_instance(grid, instances[i]);
            if (listed(range))
                each_tile(grid, range, [&](size_t tile) { lists[cursors[block][tile]++] = uint32_t(i); });
        }
    });
    return lists;
}

bool sorted_far_to_near(std::span<const double> depths) {
    // Equal neighbours count as sorted, which agrees with how sort_by_depth breaks ties.
    return std::ranges::is_sorted(depths, std::greater());
}

void sort_by_depth(std::span<uint32_t> list, std::span<const double> depths) {
    struct Entry {
        double depth;
        uint32_t index;
    };
    std::vector<Entry> entries;
    entries.reserve(list.size());
    for (uint32_t index : list) entries.push_back({depths[index], index});
    // The sort isn't stable, so ties are settled by index. That keeps their order because the
    // lists are built ascending.
    std::ranges::sort(entries, [](const Entry& a, const Entry& b) {
        return a.depth > b.depth || (a.depth == b.depth && a.index < b.index);
    });
    for (size_t i = 0; i < list.size(); ++i) list[i] = entries[i].index;
}

}  // namespace stage
