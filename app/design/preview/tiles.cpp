/*
 * Draws a frame of the canvas from square tiles kept in a cache, and draws the missing ones
 * together in larger rectangles. TileCache::draw turns the view into a TileView, looks up its
 * tiles, sends those it lacks through batch_tiles and draw_batch into the cache, and then copies
 * all of them into the result. Tiles may be dropped only after that copy. The frame's stamp marks
 * the tiles in use, which evict must leave alone, so each frame needs its own stamp other than 0,
 * which marks tiles drawn ahead.
 */
#include "design/preview/tiles.h"

#include <algorithm>
#include <cstring>

#include "base/parallel.h"

namespace app::preview {

using namespace stage;

namespace {

// Rounds down below zero too, where plain division rounds towards zero: with b = 256, -1 gives 0 -
// 1 = -1. Otherwise the tiles on both sides of the origin would share the number 0. Expects b > 0.
int64_t floor_div(int64_t a, int64_t b) {
    return a / b - (a % b < 0);
}

uint64_t tile_bytes(const TileKey& key) {
    return uint64_t(key.grid.side) * key.grid.side * 4;
}

}  // namespace

void copy_pixels(const Pixels& from, int64_t x, int64_t y, const NewPixels& to) {
    const int64_t left = std::max<int64_t>(x, 0),
                  right = std::min<int64_t>(x + from.size.width, to.size.width);
    const int64_t top = std::max<int64_t>(y, 0),
                  bottom = std::min<int64_t>(y + from.size.height, to.size.height);
    // A negative width would wrap to a huge size in the memcpy below. With no rows in common, the
    // loop just doesn't run.
    if (left >= right) return;
    for (int64_t row = top; row < bottom; ++row)
        std::memcpy(to.row(uint32_t(row)) + left, from.row(uint32_t(row - y)) + (left - x),
                    size_t(right - left) * 4);
}

size_t TileHash::operator()(const TileKey& key) const {
    size_t hash = key.grid.side;
    const auto mix = [&](size_t value) { hash = (hash ^ value) * 0x9e3779b97f4a7c15, hash ^= hash >> 29; };
    const Affine& v = key.grid.view;
    for (const double number : {v.a, v.b, v.c, v.d, v.e, v.f}) mix(std::hash<double>()(number));
    mix(size_t(key.at.column));
    mix(size_t(key.at.row));
    return hash;
}

TileView::TileView(const Affine& view, PictureSize s, uint32_t side) : grid{view, side}, size(s) {
    // Leaves only the fraction, and returns the whole part as the position of the view's corner.
    const auto split = [](double& v) {
        // Rounding comes first, so that 2.9999999 becomes 3 with a fraction of 0 and finds the
        // tiles made for 3. For -300.25 the whole part is -301, which leaves 0.75 and returns 301.
        const double exact = std::round(v * subpixels) / subpixels, whole = std::floor(exact);
        v = exact - whole;
        return -int64_t(whole);
    };
    x = split(grid.view.e);
    y = split(grid.view.f);
    first = {floor_div(x, side), floor_div(y, side)};
    // The last tiles are included, hence the - 1: with x = 301, a width of 800 and a side of 256,
    // the columns go from 301 / 256 = 1 to 1100 / 256 = 4.
    last = {floor_div(x + size.width - 1, side), floor_div(y + size.height - 1, side)};
}

std::vector<TileBatch> batch_tiles(std::span<const TilePlace> missing, uint32_t side) {
    // With a side of 256, a batch has at most 16 columns and 8 rows. For a side above a limit this
    // gives 0, and the batch keeps its single column or row.
    const uint32_t max_columns = 4096 / side, max_rows = 2048 / side;
    const auto before = [](TilePlace a, TilePlace b) {
        return a.row != b.row ? a.row < b.row : a.column < b.column;
    };
    std::vector<bool> done(missing.size());
    // Returns the tile's index if it still has to be drawn.
    const auto find = [&](TilePlace at) -> std::optional<size_t> {
        const auto found = std::lower_bound(missing.begin(), missing.end(), at, before);
        const size_t index = size_t(found - missing.begin());
        if (found == missing.end() || *found != at || done[index]) return {};
        return index;
    };
    std::vector<TileBatch> batches;
    // Grows a rectangle from the first tile left, to the right and then down by full rows. Columns
    // 0 to 2 in row 0 and 0 to 1 in row 1 give batches of 3 x 1 and 2 x 1.
    for (size_t i = 0; i < missing.size(); ++i) {
        if (done[i]) continue;
        TileBatch batch = {missing[i]};
        const auto [column, row] = batch.first;
        while (batch.columns < max_columns && find({column + batch.columns, row})) ++batch.columns;
        const auto has_row = [&](int64_t r) {
            for (uint32_t k = 0; k < batch.columns; ++k)
                if (!find({column + k, r})) return false;
            return true;
        };
        while (batch.rows < max_rows && has_row(row + batch.rows)) ++batch.rows;
        for (uint32_t r = 0; r < batch.rows; ++r)
            for (uint32_t k = 0; k < batch.columns; ++k) done[*find({column + k, row + r})] = true;
        batches.push_back(batch);
    }
    return batches;
}

Drawn<Pixels> draw_directly(DrawingTools& tools, const CanvasPicture& picture) {
    const auto& [items, background, view, size, finish] = picture;
    return render_design_layers(tools, items, items.visible(view, size), background, view, size, finish);
}

CanvasPicture batch_picture(const CanvasPicture& picture, const TileGrid& grid, const TileBatch& batch) {
    const double side = grid.side;
    const Point corner = {tile_margin - double(batch.first.column) * side,
                          tile_margin - double(batch.first.row) * side};
    CanvasPicture part = picture;
    // Starts from the grid's view and not the picture's, so that the pixels depend on the place in
    // the grid and still fit after a pan. With a side of 256 and first column 3, the shift is 2 -
    // 768 = -766, which puts grid pixel 768 right after the margin.
    part.view = Affine::translate(corner) * grid.view;
    part.size = {batch.columns * grid.side + 2 * tile_margin, batch.rows * grid.side + 2 * tile_margin};
    return part;
}

Pixels cut_pixels(const Pixels& from, uint32_t x, uint32_t y, PictureSize size) {
    NewPixels part(size);
    copy_pixels(from, -int64_t(x), -int64_t(y), part);
    return std::move(part).done();
}

// ---- The cache

void TileCache::add(const TileKey& key, Pixels pixels, uint64_t stamp) {
    // Takes a replaced tile's bytes off first, or they would be counted twice.
    remove(key);
    tiles_[key] = {std::move(pixels), stamp};
    bytes_ += tile_bytes(key);
}

void TileCache::remove(const TileKey& key) {
    // `key` is read again after the entry is gone, so it must not refer to the key inside
    // `tiles_`. This is why evict works with copies.
    if (tiles_.erase(key)) bytes_ -= tile_bytes(key);
}

void TileCache::clear() {
    tiles_.clear();
    bytes_ = 0;
    current_ = previous_ = std::nullopt;
}

void TileCache::invalidate(const Changed& changed) {
    const auto is_touched = [&](const TileKey& key) {
        if (changed.too_many()) return true;
        const double side = key.grid.side, x = double(key.at.column) * side, y = double(key.at.row) * side;
        return std::ranges::any_of(changed.boxes, [&](const Box& box) {
            // Each tile is tested in the pixels of its own grid, since the cache can hold several
            // scales. With a side of 256, column 1 is dropped for boxes that reach into 254 to
            // 514.
            const Box seen = map_box(key.grid.view, box);
            return seen.max.x >= x - tile_margin && seen.min.x <= x + side + tile_margin &&
                   seen.max.y >= y - tile_margin && seen.min.y <= y + side + tile_margin;
        });
    };
    std::erase_if(tiles_, [&](const auto& entry) {
        const bool touched = is_touched(entry.first);
        if (touched) bytes_ -= tile_bytes(entry.first);
        return touched;
    });
}

void TileCache::note_view(const TileView& view) {
    const bool same = current_ && current_->grid == view.grid;
    // Corners can be subtracted only within one grid. A new size also resets the pan to 0.
    const bool moved = same && current_->size == view.size;
    pan_x = moved ? view.x - current_->x : 0;
    pan_y = moved ? view.y - current_->y : 0;
    // Must come before `current_` is replaced. A mere pan leaves `previous_` alone.
    if (current_ && !same) previous_ = current_;
    current_ = view;
}

Drawn<void> TileCache::draw_batch(DrawingTools& tools, const CanvasPicture& picture, const TileView& view,
                                  const TileBatch& batch, uint64_t stamp) {
    const Pixels drawn = TRY(draw_directly(tools, batch_picture(picture, view.grid, batch)));
    const uint32_t side = view.grid.side;
    std::vector<Pixels> cut = parallel_map<Pixels>(batch.columns * batch.rows, [&](size_t i) {
        const uint32_t column = uint32_t(i) % batch.columns, row = uint32_t(i) / batch.columns;
        return cut_pixels(drawn, column * side + tile_margin, row * side + tile_margin, {side, side});
    });
    // The map is filled by one thread after the parallel cutting, because unordered_map allows no
    // concurrent inserts.
    for (uint32_t i = 0; i < cut.size(); ++i) {
        const TilePlace at = {batch.first.column + i % batch.columns, batch.first.row + i / batch.columns};
        add({view.grid, at}, std::move(cut[i]), stamp);
    }
    return {};
}

Pixels TileCache::assemble(const TileView& view) const {
    NewPixels whole(view.size);
    const uint32_t columns = uint32_t(view.last.column - view.first.column + 1),
                   rows = uint32_t(view.last.row - view.first.row + 1);
    parallel_for(columns * rows, [&](size_t i) {
        const TilePlace at = {view.first.column + int64_t(i % columns),
                              view.first.row + int64_t(i / columns)};
        const int64_t side = view.grid.side;
        // at() throws if a tile is absent, so draw has to add all of them before. With x = 301 and
        // a side of 256, column 1 lands at 256 - 301 = -45, and copy_pixels clips it. Tiles don't
        // overlap, so the threads write different pixels.
        copy_pixels(tiles_.at({view.grid, at}).pixels, at.column * side - view.x, at.row * side - view.y,
                    whole);
    });
    return std::move(whole).done();
}

Drawn<Pixels> TileCache::draw(DrawingTools& tools, const CanvasPicture& picture, uint32_t side,
                              uint64_t stamp, bool zooming) {
    counts = {};
    const uint64_t area = uint64_t(picture.size.width) * picture.size.height;
    // A side of 0 turns tiles off. With a side of 256, pictures below 32768 pixels, such as 200 x
    // 160, are drawn directly too. Neither case changes the tiles or the noted view.
    if (side == 0 || area < uint64_t(side) * side / 2) return draw_directly(tools, picture);
    const TileView view(picture.view, picture.size, side);
    if (!zooming) note_view(view);

    std::vector<TilePlace> missing;
    for (TilePlace at = view.first; at.row <= view.last.row; ++at.row)
        for (at.column = view.first.column; at.column <= view.last.column; ++at.column) {
            const auto found = tiles_.find({view.grid, at});
            if (found == tiles_.end()) {
                missing.push_back(at);
                continue;
            }
            ++counts.found;
            // Has to be read before the stamp replaces the 0.
            counts.ahead += found->second.shown == 0;
            found->second.shown = stamp;
        }
    counts.missing = missing.size();
    if (zooming && counts.found == 0) return draw_directly(tools, picture);

    for (const TileBatch& batch : batch_tiles(missing, side))
        TRY(draw_batch(tools, picture, view, batch, stamp));
    Pixels whole = assemble(view);
    if (zooming)
        for (const TilePlace at : missing) remove({view.grid, at});
    evict(stamp);
    return whole;
}

// ---- Room for others

namespace {

struct Candidate {
    int kind;          // how much the tile is worth keeping
    int64_t distance;  // negative: tiles farther from the middle of the view are dropped first
    uint64_t shown;
    TileKey key;

    auto order() const { return std::tuple(kind, distance, shown); }
};

Candidate judge(const TileKey& key, const CachedTile& tile, const std::optional<TileView>& current,
                const std::optional<TileView>& previous) {
    const auto distance = [&](const TileView& view) {
        // Doubled, so that the middle needs no fraction: for columns 1 to 4, column 1 gives |2 -
        // 5| = 3 and column 2 gives 1.
        return -(std::abs(2 * key.at.column - view.first.column - view.last.column) +
                 std::abs(2 * key.at.row - view.first.row - view.last.row));
    };
    // Matters only while zooming. In other frames the current view is the one just drawn, and
    // evict skips its tiles.
    if (current && current->shows(key)) return {2, distance(*current), tile.shown, key};
    if (previous && previous->shows(key)) return {1, distance(*previous), tile.shown, key};
    // Drawn ahead for where the pan is going.
    if (tile.shown == 0 && current && current->grid == key.grid) return {255, 0, 0, key};
    return {0, 0, tile.shown, key};
}

}  // namespace

// Keeps everything that this frame shows, however large it is. Otherwise every frame would draw it again.
void TileCache::evict(uint64_t stamp) {
    if (bytes_ <= max_bytes) return;
    std::vector<Candidate> candidates;
    for (const auto& [key, tile] : tiles_)
        if (tile.shown != stamp) candidates.push_back(judge(key, tile, current_, previous_));
    std::ranges::sort(candidates, {}, &Candidate::order);
    for (const Candidate& candidate : candidates) {
        if (bytes_ <= max_bytes) return;
        remove(candidate.key);
    }
}

std::optional<TileKey> TileCache::find_spare(std::span<const TileKey> kept) const {
    std::optional<TileKey> spare;
    uint64_t oldest = 0;
    for (const auto& [key, tile] : tiles_) {
        // Tiles never shown have 0 and so count as the oldest. If every tile is protected, the
        // result is empty.
        if ((current_ && current_->shows(key)) || (previous_ && previous_->shows(key)) ||
            std::ranges::find(kept, key) != kept.end() || (spare && tile.shown >= oldest))
            continue;
        spare = key;
        oldest = tile.shown;
    }
    return spare;
}

}  // namespace app::preview
