/*
 * Draws at most one tile per call, for the row or column that a pan is about to reach.
 * run_lookahead checks the session, the frame and the time, then draw_next_tile finds the strip
 * beside the view, makes sure that it can be finished in time, and adds its first missing tile to
 * the cache. The session's scene holds the shared state: its tiles, its timing and may_look_ahead,
 * which has to be set again before another attempt.
 */
#include "design/preview/lookahead.h"

#include <algorithm>
#include <utility>

namespace app::preview {

using namespace stage;

namespace {

constexpr uint32_t tile_side = 256;
constexpr uint64_t tile_bytes = uint64_t(tile_side) * tile_side * 4;

struct Strip {
    std::vector<TileKey> tiles;
    int64_t distance;  // pixels between the view and the strip
    int64_t step;      // how far the last pan moved towards it
};

// Returns the row or column of tiles next to the view on the side that the pan is heading for.
std::optional<Strip> find_strip(const TileCache& tiles, PanDirection direction) {
    const auto& view = tiles.current();
    const auto [dx, dy] = direction;
    // The direction must be a single step along one axis, so that the sum below is 1 or -1.
    if (!view || view->grid.side != tile_side || std::abs(dx) + std::abs(dy) != 1) return {};
    const int way = dx + dy;
    const int64_t step = (dx != 0 ? tiles.pan_x : tiles.pan_y) * way;
    // The last pan stood still or went the other way. Later code also divides by step, so it must
    // be positive.
    if (step <= 0) return {};
    const auto beside = [&](int64_t first, int64_t last) { return way > 0 ? last + 1 : first - 1; };
    // Measures from the view's edge to the near edge of the strip. With x = 100 and a width of
    // 800, column 4 to the right is 4 * 256 - 900 = 124 away, and column -1 to the left is 100 +
    // 256 - 256 = 100 away.
    const auto gap = [&](int64_t index, int64_t origin, uint32_t size) {
        return way > 0 ? index * tile_side - (origin + size) : origin - index * tile_side - tile_side;
    };
    Strip strip = {{}, 0, step};
    if (dx != 0) {
        const int64_t column = beside(view->first.column, view->last.column);
        strip.distance = gap(column, view->x, view->size.width);
        for (int64_t row = view->first.row; row <= view->last.row; ++row)
            strip.tiles.push_back({view->grid, {column, row}});
    } else {
        const int64_t row = beside(view->first.row, view->last.row);
        strip.distance = gap(row, view->y, view->size.height);
        for (int64_t column = view->first.column; column <= view->last.column; ++column)
            strip.tiles.push_back({view->grid, {column, row}});
    }
    return strip;
}

// Returns nothing if the tile would take too long.
std::optional<Pixels> draw_tile(DrawingTools& tools, const CanvasPicture& picture, FrameTiming& timing) {
    constexpr size_t max_items = 256;
    constexpr uint64_t max_path_cost = 4096;
    const auto shown = picture.items.visible(picture.view, picture.size);
    uint64_t cost = 0;
    for (const uint32_t index : shown) {
        const CanvasItem& item = picture.items.all[index];
        if (item.engine_level) return {};
        cost += item.path_cost;
    }
    if (shown.size() > max_items || cost > max_path_cost || !timing.has_time(Clock::now())) return {};
    auto drawn = render_design_layers(tools, picture.items, shown, picture.background, picture.view,
                                      picture.size, picture.finish);
    if (!drawn) return {};
    // The picture was drawn with a margin around the tile, which is cut off here.
    return cut_pixels(*drawn, tile_margin, tile_margin, {tile_side, tile_side});
}

bool draw_next_tile(DrawingTools& tools, SessionScene& scene, PanDirection direction) {
    const auto strip = find_strip(scene.tiles, direction);
    if (!strip) return false;
    const auto is_missing = [&](const TileKey& key) { return !scene.tiles.has(key); };
    const auto next = std::ranges::find_if(strip->tiles, is_missing);
    // Tiles before `next` are in the cache already. With a distance of 124 and a step of 50, the
    // test below allows (124 + 50) / 50 = 3 missing tiles. It also ends the search when `next` is
    // the end, which must not be dereferenced.
    const int64_t missing = std::count_if(next, strip->tiles.end(), is_missing);
    // Gives up if the strip would come into view before it is complete, at one tile per frame.
    if (missing == 0 || (strip->distance + strip->step) / strip->step < missing) return false;
    const bool is_full = scene.tiles.bytes() > TileCache::max_bytes - tile_bytes;
    const auto spare = is_full ? scene.tiles.find_spare(strip->tiles) : std::nullopt;
    if (is_full && !spare) return false;
    const CanvasPicture all = {
        scene.canvas.items, *scene.background, {}, {}, {.premultiplied = scene.premultiplied}};
    const auto drawn = draw_tile(tools, batch_picture(all, next->grid, {next->at}), scene.timing);
    if (!drawn) return false;
    // The old tile goes only after the new one was drawn, so a failure costs nothing.
    if (spare) scene.tiles.remove(*spare);
    scene.tiles.add(*next, *drawn, 0);
    return true;
}

}  // namespace

bool run_lookahead(DesignRenderer& renderer, const std::string& session, uint64_t token,
                   PanDirection direction) {
    const auto at = renderer.scenes.find(session);
    if (at == renderer.scenes.end()) return false;
    SessionScene& scene = at->second;
    // The exchange comes last, so a call with an outdated token leaves the chance to the right
    // one. From here on it is used up, even if time or the device then prevents drawing.
    if (scene.stamp != token || scene.canvas.items.reading_backdrop > 0 ||
        !std::exchange(scene.may_look_ahead, false))
        return false;
    const auto start = Clock::now();
    if (!scene.timing.has_time(start)) return false;
    if (!is_idle(renderer.tools)) {
        ++scene.timing.refused_for_device;
        return false;
    }
    const bool drawn = draw_next_tile(renderer.tools, scene, direction);
    const auto end = Clock::now();
    scene.timing.note_lookahead(end - start, drawn, end);
    return drawn;
}

}  // namespace app::preview
