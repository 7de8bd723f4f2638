/*
 * Turns one glyph of a COLR table into draw items in em units. build_color_glyph prefers the paint
 * graph of version 1 and falls back to the flat layers of version 0. For a graph, Builder walks
 * down from the root, multiplies the transforms on its way and appends shapes, clips and blend
 * groups to one shared result in drawing order. Limits on depth, paints and points hold for the
 * whole walk, and the first error ends it and discards the items.
 */
#include "stage-paint/fonts/color_glyph.h"

#include "base/message.h"
#include "curve/measure.h"
#include "curve/rect.h"
#include "stage-paint/fonts/color_line.h"
#include "stage-paint/fonts/paint_reader.h"

namespace stage {

namespace {

using Done = Result<void, std::string>;

constexpr uint16_t text_color_index = 0xffff;
constexpr int max_depth = 64, max_paints = 16'383;
constexpr size_t max_points = 1'000'000;  // in all outlines together

auto malformed() {
    return fail(std::string("font data was absent or malformed"));
}
// Also returned when a glyph has too many paints or outline points, so the message doesn't tell
// which limit was reached.
auto too_deep() {
    return fail(std::string("Depth limit exceeded in COLRv1 glyph."));
}

// Finds a glyph in records that are sorted by glyph, which is their first number.
std::optional<uint64_t> find_record(const FontTable& table, uint64_t start, uint64_t count, uint64_t size,
                                    uint32_t glyph) {
    // The count comes from the font and may be too large. Reads beyond the table give 0 and the
    // range shrinks in each round, so the search still ends.
    uint64_t low = 0, high = count;
    while (low < high) {
        const uint64_t middle = (low + high) / 2, at = start + middle * size;
        const uint32_t found = table.u16(at);
        if (found == glyph) return at;
        (found < glyph ? low : high) = found < glyph ? middle + 1 : middle;
    }
    return {};
}
std::optional<uint64_t> find_layers(const FontTable& colr, uint32_t glyph) {
    return colr.u32(4) ? find_record(colr, colr.u32(4), colr.u16(2), 6, glyph) : std::nullopt;
}
// The version is tested first because a version 0 header has no such field, and other data may be
// at byte 14. The offset in a record counts from the start of the list, not of the table.
std::optional<uint64_t> find_paint(const FontTable& colr, uint32_t glyph) {
    const uint64_t list = colr.u16(0) == 1 ? colr.u32(14) : 0;
    const auto record = list ? find_record(colr, list + 4, colr.u32(list), 6, glyph) : std::nullopt;
    return record ? std::optional(list + colr.u32(*record + 2)) : std::nullopt;
}

// Offset 0 means that the part is absent. Without this test the table's own header would be read
// as that part.
FontTable part_at(const FontTable& table, uint32_t offset) {
    return offset ? table.part(offset) : FontTable{};
}

// How a paint is combined with what is below it, for the modes that need a group of their own.
struct Composite {
    enum Mode : uint8_t { Clear, Source, Backdrop, SourceOver, FirstGroup };
    static std::optional<PaintBlend> blend(uint8_t mode) {
        using enum PaintBlend;
        constexpr PaintBlend blends[] = {
            BelowOver, InBelow,    BelowIn,   OutsideBelow, Erase,   AtopBelow,  BelowAtop, Xor,
            Plus,      Screen,     Overlay,   Darken,       Lighten, ColorDodge, ColorBurn, HardLight,
            SoftLight, Difference, Exclusion, Multiply,     Hue,     Saturation, Color,     Luminosity};
        // Modes below FirstGroup wrap around to a huge index and so give nothing, like those after
        // the last entry. Mode 4 becomes index 0, BelowOver, and mode 27 becomes index 23,
        // Luminosity.
        const size_t index = size_t(mode) - FirstGroup;
        return index < std::size(blends) ? std::optional(blends[index]) : std::nullopt;
    }
};

// Good for one glyph, as the counters and the result add up and aren't reset. It keeps references
// to the face and the outline source, which must outlive it.
class Builder {
  public:
    // Font units have y upwards and em space has it downwards, hence the negative scale. With 1000
    // units per em, (500, 700) becomes (0.5, -0.7).
    Builder(const FaceInfo& face, std::span<const int16_t> coords, Rgba text_color,
            const OutlineSource& outline)
        : face_(face),
          colr_(face.color_table),
          store_(part_at(colr_, colr_.u32(30)), part_at(colr_, colr_.u32(26)), coords),
          text_color_(text_color),
          outline_(outline),
          to_em_(Affine::scale(1.0 / face.units_per_em, -1.0 / face.units_per_em)),
          from_em_(Affine::scale(face.units_per_em, -double(face.units_per_em))) {}

    // Adds colours on top of each other.
    Done add_layers(uint64_t record) {
        const uint64_t first = colr_.u16(record + 2), count = colr_.u16(record + 4);
        // Both numbers have 16 bits in the file and are added in 64, so the sum can't wrap and
        // slip past this test.
        if (first + count > colr_.u16(12)) return malformed();
        for (uint64_t layer = first; layer < first + count; ++layer) {
            const uint64_t at = colr_.u32(8) + layer * 4;
            const Rgba color = palette_color(colr_.u16(at + 2), 1);
            add_shape(TRY(read_outline(colr_.u16(at))), color, {}, {});
        }
        return {};
    }

    Done add_graph(uint32_t glyph, uint64_t paint) {
        // Must come before the walk, because fills outside a glyph use bounds_ as their path.
        read_bounds(glyph);
        return add_paint(TRY(resolve(paint)), 0, {});
    }

    ColorGlyph result;
    // Set by palette_color, which has no way to return an error. Whoever uses the builder has to
    // look at it after the walk.
    bool bad_palette = false;

  private:
    Result<PaintRecord, std::string> resolve(uint64_t at) {
        // Counts visits, not distinct paints, so one that is shared by several parents costs
        // something each time. The loop in add_glyph has no depth check and relies on this to end.
        if (--paints_left_ < 0) return too_deep();
        const auto record = read_paint(colr_, at);
        if (!record) return malformed();
        return *record;
    }
    Result<Path, std::string> read_outline(uint32_t glyph) {
        Path path = TRY(outline_(glyph));
        points_ += path.points.size();
        if (points_ > max_points) return too_deep();
        return path;
    }

    // `space` maps the paint's space to the glyph's, both in font units.
    Done add_paint(const PaintRecord& paint, int depth, const Affine& space) {
        if (depth >= max_depth) return too_deep();
        switch (paint.format) {
            case PaintFormat::Layers:
                return add_paint_layers(paint, depth, space);
            case PaintFormat::ColorGlyph:
                return add_color_glyph(colr_.u16(paint.at + 1), depth, space);
            case PaintFormat::Glyph:
                return add_glyph(paint, depth, space);
            case PaintFormat::Composite:
                return add_composite(paint, depth, space);
            default:
                break;
        }
        if (!is_transform(paint.format)) {
            // The bounding box belongs to the glyph's space, so the transforms collected on the
            // way move the colours but not the box.
            add_fill(bounds_, paint, {}, space);
            return {};
        }
        // The new transform goes on the right, so it is applied to the child's points before the
        // outer ones.
        const Affine inner = space * read_transform(colr_, paint, store_);
        return add_paint(TRY(resolve(child_of(colr_, paint))), depth + 1, inner);
    }

    // Adds what another place in the graph describes. Comparing with the place halfway up finds every cycle
    // before the stack is full.
    Done add_below(uint64_t at, int depth, const Affine& space) {
        if (places_.size() >= size_t(max_depth)) return too_deep();
        // For places A and B that lead to each other, the way grows to A, B, A. The next place is
        // B, which equals entry 3 / 2 = 1, and the walk stops.
        if (!places_.empty() && places_[places_.size() / 2] == at)
            return fail(std::string("Paint cycle detected in COLRv1 glyph."));
        places_.push_back(at);
        TRY(add_paint(TRY(resolve(at)), depth + 1, space));
        // Taking the place off again lets siblings use the same one without being mistaken for a
        // cycle. After an error it stays, which doesn't matter because the whole walk ends.
        places_.pop_back();
        return {};
    }

    Done add_paint_layers(const PaintRecord& paint, int depth, const Affine& space) {
        const uint64_t count = colr_.u8(paint.at + 1), first = colr_.u32(paint.at + 2);
        const uint64_t list = colr_.u32(18);
        if (list == 0 || first + count > colr_.u32(list)) return malformed();
        for (uint64_t layer = first; layer < first + count; ++layer) {
            const uint32_t offset = colr_.u32(list + 4 + layer * 4);
            // Offsets count from the start of the list, so 0 would read the list's own header as a
            // paint.
            if (offset == 0) return malformed();
            TRY(add_below(list + offset, depth, space));
        }
        return {};
    }

    Done add_color_glyph(uint32_t glyph, int depth, const Affine& space) {
        const auto paint = find_paint(colr_, glyph);
        if (!paint) return fail(fill("No COLRv1 glyph found for glyph id: {}", glyph));
        return add_below(*paint, depth, space);
    }

    Done add_glyph(const PaintRecord& paint, int depth, const Affine& space) {
        Path outline = TRY(read_outline(colr_.u16(paint.at + 4)));
        PaintRecord child = TRY(resolve(child_of(colr_, paint)));
        Affine brush;
        // Transforms between an outline and its fill move the colours, not the outline. They are
        // gathered in `brush`, so that a simple fill becomes a single shape without a clip.
        while (is_transform(child.format)) {
            brush = brush * read_transform(colr_, child, store_);
            child = TRY(resolve(child_of(colr_, child)));
        }
        if (is_fill(child.format)) {
            add_fill(outline, child, space, brush);
            return {};
        }
        // Applies `space` to a path in em units by going through font units. With 1000 units per
        // em, a shift by (500, 200) becomes one by (0.5, -0.2).
        const Affine place = to_em_ * space * from_em_;
        // Returning before the push keeps pushes and pops balanced.
        if (!is_finite(place)) return {};
        add(PushClip{std::move(outline), place});
        // The child continues with `brush` included, while the clip above was placed with `space`
        // alone.
        TRY(add_paint(child, depth + 1, space * brush));
        add(Pop{});
        return {};
    }

    Done add_composite(const PaintRecord& paint, int depth, const Affine& space) {
        const auto add_child = [&](uint64_t from) -> Done {
            return add_paint(TRY(resolve(paint.at + colr_.u24(paint.at + from))), depth + 1, space);
        };
        const uint8_t mode = colr_.u8(paint.at + 4);
        const auto blend = Composite::blend(mode);
        // The outer group keeps the blend away from whatever was drawn earlier, so that it sees
        // just the backdrop. The backdrop is added first because later items lie on top.
        if (blend) add(PushBlend{});
        if (blend || mode == Composite::Backdrop || mode == Composite::SourceOver) TRY(add_child(5));
        if (blend) add(PushBlend{*blend});
        // Source over needs no group: drawing the two children in turn has the same effect. Clear
        // adds nothing at all.
        if (blend || mode == Composite::Source || mode == Composite::SourceOver) TRY(add_child(1));
        // One pop is for the blend group, the other for the group around both children.
        if (blend) result.items.insert(result.items.end(), 2, Pop{});
        return {};
    }

    // Relies on the order of PaintFormat: the fills must stay together, from Solid up to just
    // before Glyph.
    static bool is_fill(PaintFormat format) {
        return format >= PaintFormat::Solid && format < PaintFormat::Glyph;
    }

    // The path is in em units, in its own space; the brush is in font units, and `brush` maps it to that
    // space.
    void add_fill(const Path& path, const PaintRecord& paint, const Affine& space, const Affine& brush) {
        const Affine to_path = to_em_ * brush;
        // The inverse is needed below. A brush that is squashed to a line or isn't finite draws
        // nothing, and this isn't an error.
        if (to_path.determinant() == 0 || !is_finite(to_path)) return;
        const Affine back = inverse(to_path);
        // The gradient functions need to know which part of brush space the path covers. All four
        // corners are mapped, since after a rotation two opposite ones would no longer span the
        // whole box.
        const Box box = control_box(path);
        Box area;
        for (const Point corner : {box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}})
            area.add(back * corner);
        if (const auto made = read_brush(paint, {area.min, area.max})) add_shape(path, *made, space, to_path);
    }

    void add_shape(Path path, ShapeBrush brush, const Affine& space, const Affine& brush_transform) {
        const Affine place = to_em_ * space * from_em_;
        if (path.empty() || !is_finite(place)) return;
        ShapeItem shape;
        shape.path = std::move(path);
        shape.brush = std::move(brush);
        shape.transform = place;
        shape.brush_transform = brush_transform;
        shape.srgb_interpolation = true;
        add(std::make_shared<const ShapeItem>(std::move(shape)));
    }
    void add(DrawItem item) { result.items.push_back(std::move(item)); }

    std::optional<ShapeBrush> read_brush(const PaintRecord& paint, const GradientArea& area) {
        if (paint.format == PaintFormat::Solid) {
            const double alpha = numbers_of(colr_, paint, 3, 2, store_).part();
            return palette_color(colr_.u16(paint.at + 1), alpha);
        }
        const ColorLine line = read_line(child_of(colr_, paint), paint.varies);
        if (paint.format == PaintFormat::SweepGradient) {
            PaintNumbers n = numbers_of(colr_, paint, 4, 8, store_);
            const Point centre = n.point();
            // Maps the stored range from -1 to 1 onto 0 to 1, so a stored 0 becomes 0.5. Each call
            // to part moves on to the next number, so start has to be read before end.
            const double start = (n.part() + 1) / 2, end = (n.part() + 1) / 2;
            return sweep_brush(line, centre, start, end);
        }
        PaintNumbers n = numbers_of(colr_, paint, 4, 12, store_);
        const Point p0 = n.point();
        if (paint.format == PaintFormat::LinearGradient) {
            const Point p1 = n.point();
            return linear_brush(line, p0, p1, n.point(), area);
        }
        // The numbers lie in the file as centre, radius, centre, radius, and these reads must keep
        // that order.
        const double r0 = n.size();
        const Point p1 = n.point();
        return radial_brush(line, p0, r0, p1, n.size(), area);
    }

    ColorLine read_line(uint64_t at, bool varies) {
        // Unknown extend modes are treated as 2, the last one known.
        ColorLine line{ColorLine::Extend(std::min<uint8_t>(colr_.u8(at), 2)), {}};
        // A stop that varies has 4 more bytes, for the index of its variations.
        const uint64_t size = varies ? 10 : 6;
        // Ends at the table's end even if the font promises more stops.
        for (uint64_t i = 0; i < colr_.u16(at + 1) && colr_.has(at + 3 + i * size, size); ++i) {
            const PaintRecord stop{{}, varies, at + 3 + i * size};
            PaintNumbers n = numbers_of(colr_, stop, 0, 6, store_);
            const double offset = n.part();
            // Skips the palette index between the offset and the alpha; it is read directly in the
            // next line.
            n.skip(2);
            const Rgba c = palette_color(colr_.u16(stop.at + 2), n.part());
            line.stops.push_back({c.r, c.g, c.b, c.a, float(offset)});
        }
        // Variations can move stops past each other. A stable sort keeps stops with equal offsets
        // in file order, which decides the colours on both sides of a hard edge.
        std::ranges::stable_sort(line.stops, {}, &PaintStop::offset);
        return line;
    }

    Rgba palette_color(uint16_t index, double alpha) {
        const float part = float(std::clamp(alpha, 0.0, 1.0));
        if (index == text_color_index) {
            // Records that the items depend on the text colour passed in, so they don't suit
            // another one.
            result.uses_text_color = true;
            return {text_color_.r, text_color_.g, text_color_.b, text_color_.a * part};
        }
        // The walk goes on, as reads outside the palette give 0, but build_color_glyph then
        // rejects the whole glyph.
        if (index >= face_.palette_entries) bad_palette = true;
        const uint64_t at = face_.palette.u32(8) + uint64_t(index) * 4;
        const auto channel = [&](int i) { return float(face_.palette.u8(at + uint64_t(i))) / 255; };
        // The palette stores blue, green, red and alpha, in this order.
        return {channel(2), channel(1), channel(0), channel(3) * part};
    }

    // Colours without a glyph fill the whole bounding box.
    void read_bounds(uint32_t glyph) {
        const double em = face_.units_per_em;
        // Without a box from the font the area is 5 em wide and high, from -2 to 3 em.
        Point min{-2 * em, -2 * em}, max{3 * em, 3 * em};
        const uint64_t list = colr_.u32(22), count = list ? colr_.u32(list + 1) : 0;
        // Each record covers a range of glyphs in 7 bytes: first, last and a 24-bit offset from
        // the list. The first match wins, and the check with `has` ends the loop early if the
        // count is too large.
        for (uint64_t at = list + 5; at < list + 5 + count * 7 && colr_.has(at, 7); at += 7) {
            if (glyph < colr_.u16(at) || glyph > colr_.u16(at + 2)) continue;
            const uint64_t box = list + colr_.u24(at + 4);
            PaintNumbers n = numbers_of(colr_, {{}, colr_.u8(box) == 2, box}, 1, 8, store_);
            min = n.point();
            max = n.point();
            break;
        }
        bounds_ = rect_path(to_em_ * min, to_em_ * max);
    }

    const FaceInfo& face_;
    const FontTable& colr_;
    // Has to be declared after colr_, because the constructor reads the store's offsets through
    // it.
    const VariationStore store_;
    const Rgba text_color_;
    const OutlineSource& outline_;
    const Affine to_em_, from_em_;  // font units to em, and back
    Path bounds_;
    std::vector<uint64_t> places_;  // the way through the graph so far
    int paints_left_ = max_paints;
    size_t points_ = 0;
};

}  // namespace

bool has_color_glyph(const FaceInfo& face, uint32_t glyph) {
    return find_paint(face.color_table, glyph) || find_layers(face.color_table, glyph);
}

// Call this just for glyphs that has_color_glyph accepts. For others find_layers returns nothing,
// and its result is used without a test.
Result<ColorGlyph, std::string> build_color_glyph(const FaceInfo& face, uint32_t glyph,
                                                  std::span<const int16_t> coords, Rgba text_color,
                                                  const OutlineSource& outline) {
    Builder builder(face, coords, text_color, outline);
    if (const auto paint = find_paint(face.color_table, glyph))
        TRY(builder.add_graph(glyph, *paint));
    else
        TRY(builder.add_layers(*find_layers(face.color_table, glyph)));
    if (builder.bad_palette) return fail(fill("색 글리프 {}의 팔레트 번호 또는 색 정지점 오류", glyph));
    return std::move(builder.result);
}

}  // namespace stage
