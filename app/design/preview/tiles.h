// Squares of the canvas that were drawn before: a pan needs only those that come into view.
#pragma once

#include "design/preview/layers.h"

namespace app::preview {

// Places are told apart by so many steps of a pixel: sums of pans don't come back to the last bit.
constexpr double subpixels = 4096;

// Where tiles of one kind lie: they fit together, and into any view that differs by whole pixels.
struct TileGrid {
    Affine view;  // with the fractions of its translation alone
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

// A picture through a grid.
struct TileView {
    TileGrid grid;
    int64_t x = 0, y = 0;  // of its corner, in pixels of the grid
    PictureSize size;
    TilePlace first, last;  // that it shows

    TileView() = default;
    TileView(const Affine& view, PictureSize size, uint32_t side);
    bool shows(const TileKey& key) const {
        return key.grid == grid && key.at.column >= first.column && key.at.column <= last.column &&
               key.at.row >= first.row && key.at.row <= last.row;
    }
};

// Neighbouring tiles that are drawn at once.
struct TileBatch {
    TilePlace first;
    uint32_t columns = 1, rows = 1;
    bool operator==(const TileBatch&) const = default;
};
// `missing` are sorted by row, then column.
std::vector<TileBatch> batch_tiles(std::span<const TilePlace> missing, uint32_t side);

struct CachedTile {
    Pixels pixels;
    uint64_t shown = 0;  // the last frame that did; 0: it was drawn ahead
};

struct TileCounts {
    size_t found = 0, missing = 0, ahead = 0;  // ahead: found ones that nobody had seen
};

// What a frame is drawn from.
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

    // The whole picture. While `zooming`, nothing stays that only this frame needs.
    Drawn<Pixels> draw(DrawingTools& tools, const CanvasPicture& picture, uint32_t side, uint64_t stamp,
                       bool zooming);

    // Drops what the boxes of the canvas touch.
    void invalidate(const Changed& changed);
    void clear();

    uint64_t bytes() const { return bytes_; }
    TileCounts counts;  // of the last frame

    // ---- For drawing ahead

    const std::optional<TileView>& current() const { return current_; }
    int64_t pan_x = 0, pan_y = 0;  // of the view's corner since the frame before
    bool has(const TileKey& key) const { return tiles_.contains(key); }
    void add(const TileKey& key, Pixels pixels, uint64_t stamp);
    void remove(const TileKey& key);
    // The one that is missed least: not in view, nor before the last change of scale, nor in `kept`.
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

// Draws the picture at once.
Drawn<Pixels> draw_directly(DrawingTools& tools, const CanvasPicture& picture);
// The tile's pixels with two more on each side, so that what is drawn across its edge fits.
constexpr uint32_t tile_margin = 2;
CanvasPicture batch_picture(const CanvasPicture& picture, const TileGrid& grid, const TileBatch& batch);
// Copies what both have in common, with the corner of `from` at (x, y).
void copy_pixels(const Pixels& from, int64_t x, int64_t y, const NewPixels& to);
Pixels cut_pixels(const Pixels& from, uint32_t x, uint32_t y, PictureSize size);

}  // namespace app::preview
