/*
 * Keeps one finished picture and redraws as little of it as it can. Boxes that changed are noted
 * in canvas units by invalidate until the next draw, where find_pieces turns them and the shift of
 * the view into rectangles of pixels. The old pixels are then copied shifted and the rectangles
 * drawn over them. No answer from find_pieces means that the whole picture is drawn, while an
 * empty list means that the kept one is returned as it is. A draw that succeeds empties the list
 * of boxes.
 */
#include "design/preview/composite.h"

#include <algorithm>

namespace app::preview {

using namespace stage;

namespace {

constexpr size_t max_changed = 64, max_pieces = 8;

PixelRect to_pixels(const Box& box, double margin, PictureSize size) {
    const auto cut = [](double v, uint32_t side) { return int32_t(std::clamp(v, 0.0, double(side))); };
    const int32_t left = cut(std::floor(box.min.x - margin), size.width),
                  top = cut(std::floor(box.min.y - margin), size.height);
    return {left, top, uint32_t(cut(std::ceil(box.max.x + margin), size.width) - left),
            uint32_t(cut(std::ceil(box.max.y + margin), size.height) - top)};
}
PixelRect grown(const PixelRect& rect, int by, PictureSize size) {
    return to_pixels({{double(rect.x), double(rect.y)}, {double(rect.right()), double(rect.bottom())}}, by,
                     size);
}

// The shift is applied after the view, so it counts in pixels: the piece's corner lands on 0, 0
// whatever the zoom.
CanvasPicture piece_of(const CanvasPicture& picture, const PixelRect& piece) {
    CanvasPicture part = picture;
    part.view = Affine::translate({-double(piece.x), -double(piece.y)}) * picture.view;
    part.size = {piece.width, piece.height};
    return part;
}

// Copies the permitted fields into a fresh effect and compares, so anything else that is set, such
// as a shadow, makes the two differ. Glass and a ramp inside the backdrop are ruled out first,
// because the copied backdrop would hide them.
bool is_plain_blur(const Effect& fx) {
    if (!fx.backdrop || fx.backdrop->glass || fx.backdrop->ramp) return false;
    Effect plain;
    plain.id = fx.id, plain.opacity = fx.opacity, plain.gain = fx.gain, plain.backdrop = fx.backdrop;
    return plain == fx;
}

// Returns the area that must be drawn for the piece to look right. It is larger where a blur reads its
// surroundings. Returns nothing if the whole picture is needed.
std::optional<PixelRect> backdrop_reach(const CanvasPicture& picture, const PixelRect& piece) {
    const CanvasPicture part = piece_of(picture, piece);
    const CanvasItem* reading = nullptr;
    for (const uint32_t index : picture.items.visible(part.view, part.size)) {
        const CanvasItem& item = picture.items.all[index];
        if (!item.engine_level) continue;
        if (reading) return {};
        reading = &item;
    }
    if (!reading) return piece;
    const auto* effect =
        reading->scopes.size() == 1 ? std::get_if<EffectGroup>(&reading->scopes[0]->scope) : nullptr;
    if (!effect || !is_plain_blur(effect->fx)) return {};
    // Takes in the item's whole bounds, not just the part that meets the piece, so a tiny piece
    // can grow to the size of a large blurred item.
    return irect_union(piece, to_pixels(map_box(picture.view, reading->bounds), 4, picture.size));
}

// Adds a piece, merged with all pieces that it overlaps.
void add_apart(std::vector<PixelRect>& pieces, PixelRect piece) {
    for (size_t i = 0; i < pieces.size();) {
        if (irect_intersection(pieces[i], piece).empty()) {
            ++i;
            continue;
        }
        piece = *irect_union(pieces[i], piece);
        pieces.erase(pieces.begin() + ptrdiff_t(i));
        // The merged rectangle also covers corners that neither part had, so it may overlap pieces
        // already passed. The search starts over to keep all pieces apart.
        i = 0;
    }
    pieces.push_back(piece);
}

}  // namespace

void Composite::invalidate(const Changed& changed) {
    if (!last_) return;
    changed_.insert(changed_.end(), changed.boxes.begin(), changed.boxes.end());
    if (changed.needs_engine || changed_.size() > max_changed) clear();
}

// Returns the pieces that have to be redrawn, or nothing if the whole picture has to be.
std::optional<std::vector<PixelRect>> Composite::find_pieces(const CanvasPicture& picture) const {
    const PictureSize size = picture.size;
    const double dx = std::round(picture.view.e - view_.e), dy = std::round(picture.view.f - view_.f);
    const auto is_whole = [](double moved, double by) { return std::abs(moved - by) < 1.0 / subpixels; };
    // The new view with the old position: if it still differs from the old view, the canvas was
    // zoomed or turned and no old pixel fits.
    Affine still = picture.view;
    still.e = view_.e, still.f = view_.f;
    if (!last_ || !(last_->size == size) || still != view_ || !is_whole(picture.view.e - view_.e, dx) ||
        !is_whole(picture.view.f - view_.f, dy) || std::abs(dx) >= size.width || std::abs(dy) >= size.height)
        return {};

    const int32_t x = int32_t(dx), y = int32_t(dy), width = int32_t(size.width),
                  height = int32_t(size.height);
    const uint32_t across = uint32_t(std::abs(x)), down = uint32_t(std::abs(y));
    std::vector<PixelRect> strips, changed;
    // In a picture of 1000 by 600 moved by x = -30 and y = 20, the first strip is the top 20 rows
    // and the second is 30 wide at x = 970, from row 20 down. The second leaves out the rows of
    // the first, so they don't overlap.
    if (y != 0) strips.push_back({0, y > 0 ? 0 : height + y, size.width, down});
    if (x != 0) strips.push_back({x > 0 ? 0 : width + x, std::max(y, 0), across, size.height - down});
    for (const Box& box : changed_) {
        const PixelRect piece = to_pixels(map_box(picture.view, box), 4, size);
        if (!piece.empty()) add_apart(changed, piece);
    }
    if (changed.size() > max_pieces) return {};

    std::vector<PixelRect> pieces;
    uint64_t area = 0;
    const auto add = [&](const PixelRect& wanted, bool is_strip) {
        const PixelRect piece = grown(wanted, 2, size);
        auto needed = backdrop_reach(picture, piece);
        if (needed && *needed != piece) {
            // A piece may grow only if nothing moved, and only if the larger area asks for no more
            // than itself. If growing brings another such item into reach, the whole picture is
            // drawn.
            const bool may_grow = !is_strip && x == 0 && y == 0;
            const auto again = may_grow ? backdrop_reach(picture, *needed) : std::nullopt;
            if (again != needed) return false;
        }
        if (!needed) return false;
        // Two changes near the same blur can grow to the same area, which is drawn and counted
        // once.
        if (std::ranges::find(pieces, *needed) != pieces.end()) return true;
        pieces.push_back(*needed);
        area += uint64_t(needed->width) * needed->height;
        // Gives up once the pieces cover half the picture: with 1000 by 600 pixels, that is at
        // 300000.
        return 2 * area < uint64_t(size.width) * size.height;
    };
    for (const PixelRect& strip : strips)
        if (!add(strip, true)) return {};
    for (const PixelRect& piece : changed)
        if (!add(piece, false)) return {};
    return pieces;
}

Drawn<Pixels> Composite::draw(DrawingTools& tools, const CanvasPicture& picture) {
    const auto pieces = find_pieces(picture);
    reused = pieces.has_value();
    redrawn = pieces ? pieces->size() : 1;
    if (!pieces) {
        last_ = TRY(draw_directly(tools, picture));
        view_ = picture.view;
    } else if (!pieces->empty()) {
        // Starts from where it was drawn, so that rounding errors don't add up over many frames.
        const double dx = std::round(picture.view.e - view_.e), dy = std::round(picture.view.f - view_.f);
        view_ = Affine::translate({dx, dy}) * view_;
        NewPixels moved(picture.size);
        // The shifted copy goes first, since the pieces must overwrite the outdated pixels in it.
        copy_pixels(*last_, int64_t(dx), int64_t(dy), moved);
        for (const PixelRect& piece : *pieces)
            copy_pixels(TRY(draw_directly(tools, piece_of(picture, piece))), piece.x, piece.y, moved);
        last_ = std::move(moved).done();
    }
    changed_.clear();
    return *last_;
}

}  // namespace app::preview
