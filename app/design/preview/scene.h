// The scene of a page's canvas, kept between its frames.
#pragma once

#include <functional>
#include <span>

#include "design/preview/item.h"

namespace app::preview {

// The largest width or height of a picture, in pixels. It may become a texture, and every WebGPU device
// supports textures of this size.
constexpr uint32_t max_side = 8192;

struct PictureSize {
    uint32_t width = 0, height = 0;
    bool operator==(const PictureSize&) const = default;
};

// Finds items by position: each square of the canvas lists the items that touch it.
class ItemGrid {
  public:
    void insert(uint32_t index, const Box& bounds);
    void remove(uint32_t index, const Box& bounds);
    // Finds all items that may touch the box, in any order and perhaps twice. Returns false if the box covers
    // so many squares that checking every item is faster.
    bool find(const Box& box, std::vector<uint32_t>& found) const;

  private:
    struct Cell {
        int64_t column, row;
        bool operator==(const Cell&) const = default;
    };
    struct CellHash {
        size_t operator()(const Cell& cell) const {
            return size_t(cell.column) * 0x9e3779b97f4a7c15 ^ size_t(cell.row) * 0xc2b2ae3d27d4eb4f;
        }
    };
    struct Range {
        int64_t left, top, right, bottom;  // right and bottom are included
        double count() const { return double(right - left + 1) * double(bottom - top + 1); }
    };
    static Range cells(const Box& box);
    template <class Visit>
    void visit(const Box& bounds, const Visit& visit);

    std::unordered_map<Cell, std::vector<uint32_t>, CellHash> cells_;
    std::vector<uint32_t> large_;  // items that would be in too many squares
};

struct CanvasItems {
    std::vector<CanvasItem> all;
    ItemGrid grid;
    uint64_t path_cost = 0;
    size_t reading_backdrop = 0;  // how many items do

    // Returns the items that a picture of that size can show, in drawing order.
    std::vector<uint32_t> visible(const Affine& view, PictureSize size) const;
};

// The areas of the canvas that changed. After `most` of them, no more are recorded.
struct Changed {
    static constexpr size_t most = 256;
    std::vector<Box> boxes;
    bool needs_engine = false;  // one of the changed items needs it, or did before
    bool too_many() const { return boxes.size() > most; }
    void add(const CanvasItem& item);
};

// Draws a picture made of items: premultiplied, with 8 bits per channel.
using TileDrawer = std::function<Drawn<stage::SharedBytes>(const CanvasItems& items,
                                                           std::span<const Affine> views, PictureSize size)>;

class CanvasScene {
  public:
    CanvasItems items;

    // Applies a packet. After an error the scene can't be used any more.
    Drawn<Changed> apply(const Packet& packet, const TileDrawer& draw_tile);

  private:
    Drawn<void> add_image(const Bitmap& bitmap, const TileDrawer& draw_tile);
    Drawn<void> change_item(const Change& change, uint64_t count, Changed& changed);
    void take_out(uint32_t index, Changed& changed);

    Groups groups_;
    Images images_;
    uint64_t image_bytes_ = 0;
};

}  // namespace app::preview
