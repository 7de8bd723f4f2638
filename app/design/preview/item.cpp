/*
 * Turns an item as a page sent it into a CanvasItem that can be drawn, or refuses it with a
 * message. convert_item checks the item's own values, lets a PartDrawer append the drawings of
 * each part, and then looks up the scopes through Groups::find, which hands out the same Group
 * object for equal scopes. Other code compares groups by pointer, so a scope must not get its
 * Group in another way. The bounds are worked out last, because they depend on the margins and
 * planes of all the item's groups.
 */
#include "design/preview/item.h"

#include <algorithm>

#include "curve/rect.h"
#include "design/preview/effects.h"
#include "design/preview/path_text.h"
#include "stage-shape/draw/primitives.h"

namespace app::preview {

using namespace stage;

// Maps all four corners, because a rotation or skew can make any of them the outermost. A quarter
// turn that takes (x, y) to (-y, x) turns the box from (0, 0) to (2, 1) into the one from (-1, 0)
// to (0, 2).
Box map_box(const Affine& by, const Box& box) {
    Box mapped;
    for (const Point corner : {box.min, Point{box.max.x, box.min.y}, box.max, Point{box.min.x, box.max.y}})
        mapped.add(by * corner);
    return mapped;
}

bool is_within(const Affine& m, double most) {
    return std::ranges::all_of(std::array{m.a, m.b, m.c, m.d, m.e, m.f},
                               [&](double v) { return std::abs(v) <= most; });
}

namespace {

bool is_part(float value) {
    return value >= 0 && value <= 1;
}
bool is_color(const Rgba& c) {
    return is_part(c.r) && is_part(c.g) && is_part(c.b) && is_part(c.a);
}

// The determinant alone is not enough: its reciprocal can be finite while an entry of the inverse
// still overflows.
bool can_invert(const Affine& m) {
    const double det = m.determinant();
    return std::isfinite(1 / det) && is_finite(inverse(m));
}

// ---- What a part is filled with

struct PartDrawer {
    const Item& item;
    const Part& part;
    const Images& images;
    DrawList& draws;
    // Whichever fill runs moves the path away, so an instance can draw only once, and whatever
    // needs the outline must read it before filling.
    Path path;

    FillRule rule() const { return part.evenodd ? FillRule::EvenOdd : FillRule::NonZero; }
    void fill(const Rgba& color) { draws.push_back(FillItem{std::move(path), item.matrix, color, rule()}); }
    void fill(ShapeBrush brush, const Affine& placed) {
        ShapeItem shape{.path = std::move(path),
                        .stroke = {},
                        .brush = std::move(brush),
                        .transform = item.matrix,
                        .brush_transform = placed,
                        .srgb_interpolation = true,
                        .fill_rule = rule()};
        draws.push_back(std::make_shared<const ShapeItem>(std::move(shape)));
    }

    Drawn<void> draw() {
        if (part.pattern) return draw_pattern(*part.pattern);
        if (part.gradient) return draw_gradient(*part.gradient);
        fill(part.color);
        return {};
    }

    Drawn<void> draw_pattern(const Pattern& pattern) {
        const auto image = images.find(pattern.id);
        if (image == images.end()) return refuse("이미지 동기화 필요");
        if (!is_within(pattern.matrix, std::nextafter(max_number, 0)) || !is_part(pattern.opacity))
            return refuse("이미지 변형 오류");
        if (!can_invert(pattern.matrix)) return {};  // too thin to be seen
        ImageBrush brush = image->second;
        const Box all = {{0, 0}, {double(brush.width), double(brush.height)}};
        // A picture that isn't repeated shows nothing beyond its edges, but most pictures fill their path
        // anyway.
        const Box needed = map_box(inverse(pattern.matrix), control_box(path));
        // Allows for rounding in the inverse. For a picture 100 pixels wide, a right edge at
        // 100.0005 still counts as covered, but one at 100.01 brings a clip.
        constexpr double slack = 1e-3;
        const bool covers = needed.min.x >= -slack && needed.min.y >= -slack &&
                            needed.max.x <= all.max.x + slack && needed.max.y <= all.max.y + slack;
        const bool cut = !pattern.repeat && !covers;
        brush.mode = pattern.repeat ? ImageMode::Repeat : ImageMode::Pad;
        // The opacity goes around the clip. The pops below repeat the conditions in reverse order,
        // so that each push is closed exactly once.
        if (pattern.opacity < 1) draws.push_back(PushOpacity{pattern.opacity});
        if (cut) draws.push_back(PushClip{rect_path(all.min, all.max), item.matrix * pattern.matrix});
        fill(std::move(brush), pattern.matrix);
        if (cut) draws.push_back(Pop{});
        if (pattern.opacity < 1) draws.push_back(Pop{});
        return {};
    }

    Drawn<void> draw_gradient(const Gradient& gradient) {
        const Point focus = gradient.focus.value_or(Point{0.5, 0.5});
        const auto is_stop = [](const Stop& stop) { return is_part(stop.offset) && is_color(stop.color); };
        const size_t count = gradient.stops.size();
        if (count < 2 || count > 2048 || !(std::max(std::abs(focus.x), std::abs(focus.y)) <= max_length) ||
            !is_within(gradient.matrix, max_number) || !std::ranges::all_of(gradient.stops, is_stop))
            return refuse("그라데이션 오류");
        std::vector<PaintStop> stops;
        for (const Stop& s : gradient.stops)
            stops.push_back({s.color.r, s.color.g, s.color.b, s.color.a, s.offset});
        // Stable, so that two stops at the same offset, which make a hard edge, keep their order
        // and the colours don't swap sides.
        std::ranges::stable_sort(stops, {}, &PaintStop::offset);  // pages may send them in any order
        // Gets its own copy of the stops, since the last one may be read again below.
        ShapeBrush brush = TRY(make_brush(gradient.kind, stops, focus));
        if (can_invert(gradient.matrix)) {
            fill(std::move(brush), gradient.matrix);
        } else {  // a gradient without length shows only its last colour
            const PaintStop& end = stops.back();
            fill(Rgba{end.r, end.g, end.b, end.a});
        }
        return {};
    }

    // The kinds are laid out in the unit square, along x from 0 to 1 or around its centre; the
    // gradient's matrix brings them to the path.
    static Drawn<ShapeBrush> make_brush(std::string_view kind, std::vector<PaintStop> stops, Point focus) {
        const Point centre = {0.5, 0.5};
        if (kind == "GRADIENT_LINEAR") return LinearBrush{std::move(stops), {0, 0}, {1, 0}};
        if (kind == "GRADIENT_RADIAL") {
            // The focus must stay inside the circle.
            const Point aside = focus - centre;
            // A focus at (1.5, 0.5) is 1 away from the centre, so it moves to (0.9999, 0.5), just
            // within the radius of 0.5. One at the centre is kept, so nothing is divided by zero.
            const double most = 0.4999, far = length(aside);
            return RadialBrush{std::move(stops), centre, far > most ? centre + aside * (most / far) : focus,
                               0.5};
        }
        if (kind == "GRADIENT_ANGULAR") return ConicBrush{std::move(stops), centre};
        if (kind == "GRADIENT_DIAMOND") return DiamondBrush{std::move(stops), centre, 0.5};
        return refuse("그라데이션 종류 오류");
    }
};

// Four curves deviate from a circle by 0.03 percent of its radius, eight by a 64th of that. The result is
// never off by more than a hundredth of a unit.
Path ellipse_path(Point size) {
    const Point radius = size * 0.5;
    const double largest = std::max(radius.x, radius.y);
    Path path;
    if (largest <= 36) {
        append_ellipse(path, radius, radius);
        return path;
    }
    path.move_to({size.x, radius.y});
    // At a radius of 2300 eight curves are off by 2300 * 0.03 percent / 64, about 0.01. Beyond
    // that the turn is made of three arcs of 120 degrees.
    const int parts = largest <= 2300 ? 1 : 3;
    const double sweep = 2 * std::numbers::pi / parts;
    for (int i = 0; i < parts; ++i) append_arc_eighths(path, radius, radius, i * sweep, sweep);
    path.close();
    return path;
}

// ---- Scopes

Drawn<Group> make_group(const Depth& depth) {
    if (depth.id.size() > 256) return refuse("마스크 ID 한도 초과");
    return Group{.scope = depth, .push = {}, .needs_engine = true, .shown = {}};
}
Drawn<Group> make_group(const Matte& matte) {
    if (matte.id.size() > 256) return refuse("마스크 ID 한도 초과");
    return Group{.scope = matte, .push = {}, .needs_engine = true, .shown = {}};
}
Drawn<Group> make_group(const Plane& plane) {
    const Box shown = TRY(project_plane(plane));
    return Group{.scope = plane, .push = {}, .needs_engine = true, .shown = shown};
}
Drawn<Group> make_group(const EffectGroup& effect) {
    const double margin = TRY(check_effect_scope(effect.fx));
    return Group{.scope = effect,
                 .push = {},
                 .needs_engine = true,
                 .reads_backdrop = reads_backdrop(effect.fx),
                 .mixes = reads_backdrop(effect.fx),
                 .margin = margin,
                 .shown = {}};
}
Drawn<Group> make_group(const Opacity& opacity) {
    if (!is_part(opacity.opacity)) return refuse("그룹 합성 값 오류");
    return Group{.scope = opacity, .push = PushOpacity{opacity.opacity}, .shown = {}};
}
Drawn<Group> make_group(const Clip& clip) {
    if (!is_within(clip.matrix, std::nextafter(max_number, 0))) return refuse("그룹 합성 값 오류");
    Path path = TRY(parse_design_path(clip.path));
    const uint64_t cost = path.verbs.size();
    const FillRule rule = clip.evenodd ? FillRule::EvenOdd : FillRule::NonZero;
    return Group{
        .scope = clip, .push = PushClip{std::move(path), clip.matrix, rule}, .path_cost = cost, .shown = {}};
}
// A group with normal blending needs no picture of its own if its content blends normally too.
Drawn<Group> make_group(const Blend& blend) {
    // An unknown mode passes here and counts as mixing; the layer builder refuses it when it looks
    // up the name.
    return Group{.scope = blend,
                 .push = {},
                 .needs_engine = blend.mode != "NORMAL",
                 .mixes = blend.mode != "NORMAL",
                 .shown = {}};
}

// Covers the kind, the ID and a path if there is one, but no matrix or opacity. Scopes that differ
// only in these share a hash, which works because find compares whole scopes.
size_t hash_scope(const Scope& scope) {
    const auto mix = [](size_t a, size_t b) { return (a ^ b) * 0x9e3779b97f4a7c15; };
    return std::visit(
        [&](const auto& value) {
            const std::hash<std::string_view> text;
            size_t hash = scope.index();
            if constexpr (requires { value.fx; })
                return mix(hash, text(value.fx.id));
            else
                hash = mix(hash, text(value.id));
            if constexpr (requires { value.path; }) hash = mix(hash, text(value.path));
            return hash;
        },
        scope);
}

Drawn<void> add_group(CanvasItem& made, const Scope& scope, Groups& groups) {
    GroupPtr group = TRY(groups.find(scope));
    // Must run before the push_back, while the size is still the index of the new group. The last
    // such group wins: with an opacity, a depth and a clip scope, in this order, the level is 1.
    if (group->needs_engine) made.engine_level = uint32_t(made.scopes.size());
    made.reads_backdrop |= group->reads_backdrop;
    made.path_cost += group->path_cost;
    made.scopes.push_back(std::move(group));
    return {};
}

// A plane's projected area replaces `bounds`, the innermost plane's if there are several, while
// `on_plane` keeps the mapped box. Margins add up over all groups: effects that reach 4 and 6
// units widen both boxes by 10 on each side.
void place(CanvasItem& made, Box box, const Affine& matrix) {
    made.bounds = made.on_plane = map_box(matrix, box);
    double margin = 0;
    for (const GroupPtr& group : made.scopes) {
        if (group->shown) made.bounds = *group->shown;
        margin += group->margin;
    }
    for (Box* bounds : {&made.bounds, &made.on_plane}) {
        bounds->min = bounds->min - Point{margin, margin};
        bounds->max = bounds->max + Point{margin, margin};
    }
}

}  // namespace

Drawn<GroupPtr> Groups::find(const Scope& scope) {
    const size_t hash = hash_scope(scope);
    const auto [first, last] = known_.equal_range(hash);
    for (auto at = first; at != last; ++at) {
        if (at->second->scope == scope) return at->second;
    }
    Group made = TRY(std::visit([](const auto& value) { return make_group(value); }, scope));
    // Removes unused groups each time their number has doubled.
    if (known_.size() >= 1024 && (known_.size() & (known_.size() - 1)) == 0)
        std::erase_if(known_, [](const auto& entry) { return entry.second.use_count() == 1; });
    return known_.emplace(hash, std::make_shared<const Group>(std::move(made)))->second;
}

Drawn<CanvasItem> convert_item(const Item& item, const Images& images, Groups& groups) {
    const auto is_length = [](double v) { return v > 0 && v <= max_length; };
    if (!is_length(item.size.x) || !is_length(item.size.y) || !is_within(item.matrix, max_number) ||
        !is_color(item.color) || item.parts.size() > max_parts)
        return refuse("도형 값 오류");
    if (item.scopes.size() > max_scopes) return refuse("그룹 깊이 한도 초과");

    CanvasItem made;
    // Parts can only extend this box, so the bounds include the item's full size even where
    // nothing is drawn.
    Box box = {{0, 0}, item.size};
    if (item.parts.empty() && item.color.a != 0)
        made.draws.push_back(FillItem{item.ellipse ? ellipse_path(item.size) : rect_path({0, 0}, item.size),
                                      item.matrix, item.color});
    for (const Part& part : item.parts) {
        if (!is_color(part.color)) return refuse("색상 오류");
        Path path = TRY(parse_design_path(part.path));
        // Cost and box have to be taken here, because the path moves into the drawer below. They
        // count even for a part that draws nothing.
        made.path_cost += path.verbs.size();
        box.add(bounding_box(path));
        TRY(PartDrawer{item, part, images, made.draws, std::move(path)}.draw());
    }
    for (const Scope& scope : item.scopes) TRY(add_group(made, scope, groups));
    // An item's own effects form its innermost group.
    if (item.effect) TRY(add_group(made, EffectGroup{*item.effect}, groups));
    place(made, box, item.matrix);
    return made;
}

}  // namespace app::preview
