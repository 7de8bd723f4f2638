/*
 * Keeps the items of one canvas up to date and finds those that a view shows. Applying a packet
 * adds its images, drops surplus items from the end, then replaces or appends items, collecting
 * the touched areas for the caches. The item list, the grid and the running totals describe the
 * same items and have to change together. A failure can leave a packet half applied, so the scene
 * has to be discarded then.
 */
#include "design/preview/scene.h"

#include <algorithm>

#include "base/text/base64.h"

namespace app::preview {

using namespace stage;

// ---- The grid

namespace {

constexpr double cell_size = 256;
// Bounds over 8 by 8 cells are still entered cell by cell; 9 by 8 go to the list of large items
// instead.
constexpr double max_cells = 64;  // for one item
constexpr double max_searched = 4096;

}  // namespace

ItemGrid::Range ItemGrid::cells(const Box& box) {
    // Clamping keeps the conversion to an integer defined for huge coordinates. Rounding down
    // works for negative ones too: from -10 to 300 gives cells -1 to 1.
    const auto cell = [](double v) { return int64_t(std::floor(std::clamp(v, -1e17, 1e17) / cell_size)); };
    return {cell(box.min.x), cell(box.min.y), cell(box.max.x), cell(box.max.y)};
}

template <class Visit>
void ItemGrid::visit(const Box& bounds, const Visit& visit) {
    // The choice of lists depends on the bounds alone, so an item has to be removed with the same
    // bounds it was inserted with, or entries stay behind.
    const Range range = cells(bounds);
    if (range.count() > max_cells) return visit(large_);
    for (int64_t row = range.top; row <= range.bottom; ++row)
        for (int64_t column = range.left; column <= range.right; ++column) visit(cells_[{column, row}]);
}

void ItemGrid::insert(uint32_t index, const Box& bounds) {
    visit(bounds, [&](std::vector<uint32_t>& items) { items.push_back(index); });
}

void ItemGrid::remove(uint32_t index, const Box& bounds) {
    visit(bounds, [&](std::vector<uint32_t>& items) {
        const auto at = std::ranges::find(items, index);
        if (at == items.end()) return;
        *at = items.back();
        // Moving the last entry into the gap saves shifting the others. The order within a cell is
        // free, since `visible` sorts.
        items.pop_back();
    });
}

// Gives candidates, not hits: large items are always among them, an item in several cells appears
// several times, and some may lie outside the box. False means that the box covers too many cells
// to search and `found` is untouched.
bool ItemGrid::find(const Box& box, std::vector<uint32_t>& found) const {
    const Range range = cells(box);
    if (range.count() > max_searched) return false;
    found = large_;
    for (int64_t row = range.top; row <= range.bottom; ++row)
        for (int64_t column = range.left; column <= range.right; ++column) {
            const auto at = cells_.find({column, row});
            if (at != cells_.end()) found.insert(found.end(), at->second.begin(), at->second.end());
        }
    return true;
}

std::vector<uint32_t> CanvasItems::visible(const Affine& view, PictureSize size) const {
    std::vector<uint32_t> found;
    const auto is_visible = [&](uint32_t index) {
        const CanvasItem& item = all[index];
        if (item.draws.empty()) return false;
        const Box shown = map_box(view, item.bounds);
        // Items that merely touch the edge of the picture don't count as visible.
        return shown.max.x > 0 && shown.max.y > 0 && shown.min.x < size.width && shown.min.y < size.height;
    };
    const Box seen = map_box(inverse(view), {{0, 0}, {double(size.width), double(size.height)}});
    // With many candidates, testing every item once is simpler than sorting and removing
    // duplicates. Of 100 items, 26 candidates lead to the full scan. Both ways return ascending
    // indexes without duplicates.
    if (!grid.find(seen, found) || found.size() > all.size() / 4) {
        found.clear();
        for (uint32_t i = 0; i < all.size(); ++i)
            if (is_visible(i)) found.push_back(i);
        return found;
    }
    std::erase_if(found, [&](uint32_t index) { return !is_visible(index); });
    std::ranges::sort(found);
    found.erase(std::ranges::unique(found).begin(), found.end());
    return found;
}

// ---- Images

namespace {

Drawn<SharedBytes> decode_pixels(const std::string& text, uint64_t bytes) {
    // Base64 with padding turns each started group of 3 bytes into 4 characters, so 4 bytes need
    // 8. Checking this first avoids decoding text of the wrong length.
    if (text.size() != (bytes + 2) / 3 * 4) return refuse("이미지 또는 패턴 원본 오류");
    const std::string read = TRY(base64_bytes(text));
    if (read.size() != bytes) return refuse("이미지 픽셀 수 불일치");
    std::vector<uint8_t> pixels(read.begin(), read.end());
    for (size_t i = 0; i < pixels.size(); i += 4) {
        const uint32_t alpha = pixels[i + 3];
        if (alpha == 255) continue;
        // Converts to premultiplied alpha, rounded to the nearest value: 200 at alpha 128 becomes
        // (25600 + 127) / 255 = 100.
        for (size_t c = i; c < i + 3; ++c) pixels[c] = uint8_t((pixels[c] * alpha + 127) / 255);
    }
    return std::make_shared<const std::vector<uint8_t>>(std::move(pixels));
}

Drawn<SharedBytes> draw_pattern(const Tile& tile, PictureSize size, const Images& images, Groups& groups,
                                const TileDrawer& draw) {
    if (tile.items.empty() || tile.items.size() > 10'000 || tile.views.empty() || tile.views.size() > 3)
        return refuse("패턴 항목 또는 배치 한도 초과");
    CanvasItems items;
    for (const Item& item : tile.items) {
        items.all.push_back(TRY(convert_item(item, images, groups)));
        items.path_cost += items.all.back().path_cost;
    }
    if (items.path_cost > 1'000'000) return refuse("패턴 경로 한도 초과");
    for (const Affine& view : tile.views) {
        // Written as a negation so that a NaN determinant is refused too.
        if (!is_within(view, max_number) || !(std::abs(view.determinant()) >= 1e-10))
            return refuse("패턴 배치 오류");
    }
    return draw(items, tile.views, size);
}

}  // namespace

Drawn<void> CanvasScene::add_image(const Bitmap& bitmap, const TileDrawer& draw_tile) {
    const auto is_side = [](uint32_t side) { return side >= 1 && side <= max_side; };
    if (!is_side(bitmap.width) || !is_side(bitmap.height) || images_.contains(bitmap.id) ||
        images_.size() >= max_images)
        return refuse("이미지 규격 또는 식별자 오류");
    const uint64_t bytes = uint64_t(bitmap.width) * bitmap.height * 4;
    if (image_bytes_ + bytes > max_image_bytes) return refuse("이미지 캐시 한도 또는 길이 초과");
    // Equal answers mean that both sources are given or neither; exactly one is needed.
    if (bitmap.data.has_value() == bitmap.tile.has_value()) return refuse("이미지 또는 패턴 원본 오류");
    const PictureSize size = {bitmap.width, bitmap.height};
    // The bitmap is entered only after its pixels exist, so a pattern can use images added before
    // it but not itself.
    SharedBytes pixels = bitmap.data ? TRY(decode_pixels(*bitmap.data, bytes))
                                     : TRY(draw_pattern(*bitmap.tile, size, images_, groups_, draw_tile));
    images_[bitmap.id] = {.pixels = std::move(pixels), .width = size.width, .height = size.height};
    image_bytes_ += bytes;
    return {};
}

// ---- Items

void Changed::add(const CanvasItem& item) {
    needs_engine |= item.engine_level.has_value();
    // Once there are too many boxes no more are stored, but `needs_engine` above still takes every
    // item into account.
    if (!too_many()) boxes.push_back(item.bounds);
}

// Undoes an item's share in the grid and the totals but leaves its slot in the list, which the
// caller has to overwrite or pop.
void CanvasScene::take_out(uint32_t index, Changed& changed) {
    const CanvasItem& item = items.all[index];
    items.grid.remove(index, item.bounds);
    items.path_cost -= item.path_cost;
    items.reading_backdrop -= item.reads_backdrop;
    changed.add(item);
}

Drawn<void> CanvasScene::change_item(const Change& change, uint64_t count, Changed& changed) {
    // An index equal to the current size appends, so new items have to come in order. With 3 items
    // and a count of 5, changes 3 and 4 work, but 4 before 3 is refused.
    if (change.index > items.all.size() || change.index >= count) return refuse("도형 순서 오류");
    const uint32_t index = uint32_t(change.index);
    CanvasItem item = TRY(convert_item(change.item, images_, groups_));
    if (index < items.all.size()) take_out(index, changed);
    items.path_cost += item.path_cost;
    items.reading_backdrop += item.reads_backdrop;
    if (items.path_cost > max_picture_verbs) return refuse("페이지 경로 한도 초과");
    // The bounds are used here and for the changed area before the item is moved into the list.
    items.grid.insert(index, item.bounds);
    changed.add(item);
    if (index < items.all.size()) {
        items.all[index] = std::move(item);
    } else {
        items.all.push_back(std::move(item));
    }
    return {};
}

Drawn<Changed> CanvasScene::apply(const Packet& packet, const TileDrawer& draw_tile) {
    Changed changed;
    // Images come first because converting the items looks them up.
    for (const Bitmap& bitmap : packet.images) TRY(add_image(bitmap, draw_tile));
    // Shortening from the end keeps the indexes of the remaining items, which the changes refer
    // to.
    while (items.all.size() > packet.count) {
        take_out(uint32_t(items.all.size() - 1), changed);
        items.all.pop_back();
    }
    for (const Change& change : packet.changes) TRY(change_item(change, packet.count, changed));
    // Changes can't go past `count`, so a difference here means that too few items were sent.
    if (items.all.size() != packet.count) return refuse("도형 누락");
    return changed;
}

}  // namespace app::preview
