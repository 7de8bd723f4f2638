// Caches squares of the canvas, so that a pan only has to draw those that come into view.
#pragma once

#include "design/preview/layers.h"

namespace app::preview {

// Positions are rounded to this fraction of a pixel, because adding up pans isn't exact to the last bit.
constexpr double subpixels = 4096;

// A grid of tiles that fit together. It fits every view that differs only by whole pixels.
struct TileGrid {
    Affine view;  // its translation has only the fraction of a pixel
    uint32_t side = 0;
    bool operator==(const TileGrid&) const = default;
};
struct TilePlace {
    int64_t column = 0, row = 0;
    bool operator==(const TilePlace&) const = default;
};
struct TileKey {
    TileGrid grid;
    TilePlace at;
    bool operator==(const TileKey&) const = default;
};
struct TileHash {
    size_t operator()(const TileKey& key) const;
};

// The part of a grid that a picture shows.
struct TileView {
    TileGrid grid;
    int64_t x = 0, y = 0;  // the picture's corner, in pixels of the grid
    PictureSize size;
    TilePlace first, last;  // the tiles that it shows

    TileView() = default;
    TileView(const Affine& view, PictureSize size, uint32_t side);
    bool shows(const TileKey& key) const {
        return key.grid == grid && key.at.column >= first.column && key.at.column <= last.column &&
               key.at.row >= first.row && key.at.row <= last.row;
    }
};

// Neighbouring tiles that are drawn together.
struct TileBatch {
    TilePlace first;
    uint32_t columns = 1, rows = 1;
    bool operator==(const TileBatch&) const = default;
};
// `missing` must be sorted by row, then by column.
std::vector<TileBatch> batch_tiles(std::span<const TilePlace> missing, uint32_t side);

struct CachedTile {
    Pixels pixels;
    uint64_t shown = 0;  // the last frame that showed it; 0: drawn ahead and never shown
};

struct TileCounts {
    size_t found = 0, missing = 0, ahead = 0;  // ahead: how many of those found had been drawn ahead
};

// Everything needed to draw a frame.
struct CanvasPicture {
    const CanvasItems& items;
    Rgba background;
    Affine view;
    PictureSize size;
    Finish finish = {};
};

class TileCache {
  public:
    static constexpr uint64_t max_bytes = 64 << 20;

    // Draws the whole picture. While `zooming`, tiles that only this frame needs aren't kept.
    Drawn<Pixels> draw(DrawingTools& tools, const CanvasPicture& picture, uint32_t side, uint64_t stamp,
                       bool zooming);

    // Drops all tiles that the changed areas touch.
    void invalidate(const Changed& changed);
    void clear();

    uint64_t bytes() const { return bytes_; }
    TileCounts counts;  // of the last frame

    // ---- For drawing ahead

    const std::optional<TileView>& current() const { return current_; }
    int64_t pan_x = 0, pan_y = 0;  // how far the view's corner moved since the last frame
    bool has(const TileKey& key) const { return tiles_.contains(key); }
    void add(const TileKey& key, Pixels pixels, uint64_t stamp);
    void remove(const TileKey& key);
    // Returns the tile that is least worth keeping: one that isn't in view, wasn't in view before the last
    // change of scale, and isn't in `kept`.
    std::optional<TileKey> find_spare(std::span<const TileKey> kept) const;

  private:
    Drawn<void> draw_batch(DrawingTools& tools, const CanvasPicture& picture, const TileView& view,
                           const TileBatch& batch, uint64_t stamp);
    Pixels assemble(const TileView& view) const;
    void note_view(const TileView& view);
    void evict(uint64_t stamp);

    std::unordered_map<TileKey, CachedTile, TileHash> tiles_;
    uint64_t bytes_ = 0;
    std::optional<TileView> current_, previous_;
};

// Draws the picture without tiles.
Drawn<Pixels> draw_directly(DrawingTools& tools, const CanvasPicture& picture);
// Adds two pixels on each side of a tile, so that whatever crosses its edge matches its neighbour.
constexpr uint32_t tile_margin = 2;
CanvasPicture batch_picture(const CanvasPicture& picture, const TileGrid& grid, const TileBatch& batch);
// Copies the part that both share, with the corner of `from` at (x, y).
void copy_pixels(const Pixels& from, int64_t x, int64_t y, const NewPixels& to);
Pixels cut_pixels(const Pixels& from, uint32_t x, uint32_t y, PictureSize size);

}  // namespace app::preview
