// What a page's canvas holds between its frames.
#pragma once

#include <functional>
#include <span>

#include "design/preview/item.h"

namespace app::preview {

struct PictureSize {
    uint32_t width = 0, height = 0;
    bool operator==(const PictureSize&) const = default;
};

// Finds items by their place: those that touch the same square of the canvas lie together.
class ItemGrid {
  public:
    void insert(uint32_t index, const Box& bounds);
    void remove(uint32_t index, const Box& bounds);
    // All that may touch the box, in any order and perhaps twice. False when it covers so many squares that
    // whoever asks had better look at all items.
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
        int64_t left, top, right, bottom;  // right and bottom belong to it
        double count() const { return double(right - left + 1) * double(bottom - top + 1); }
    };
    static Range cells(const Box& box);
    template <class Visit>
    void visit(const Box& bounds, const Visit& visit);

    std::unordered_map<Cell, std::vector<uint32_t>, CellHash> cells_;
    std::vector<uint32_t> large_;  // that would lie in many squares
};

struct CanvasItems {
    std::vector<CanvasItem> all;
    ItemGrid grid;
    uint64_t path_cost = 0;
    size_t reading_backdrop = 0;  // how many do

    // Those that a picture of that size can show, in their order.
    std::vector<uint32_t> visible(const Affine& view, PictureSize size) const;
};

// Where the canvas changed. Beyond `most` nobody counts them any more.
struct Changed {
    static constexpr size_t most = 256;
    std::vector<Box> boxes;
    bool needs_engine = false;  // one of the changed items does, or did
    bool too_many() const { return boxes.size() > most; }
    void add(const CanvasItem& item);
};

// Draws the content of a picture that consists of items: premultiplied, 8 bits.
using TileDrawer = std::function<Drawn<stage::SharedBytes>(const CanvasItems& items,
                                                           std::span<const Affine> views, PictureSize size)>;

class CanvasScene {
  public:
    CanvasItems items;

    // Changes the scene as a packet says. After an error it is of no use any more.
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
