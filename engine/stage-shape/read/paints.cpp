// Reads fills and strokes.
#include <algorithm>

#include "base/match.h"
#include "base/message.h"
#include "stage-shape/read/reader.h"
#include "stage-shape/stroke/width.h"

namespace stage {

namespace {

// Side is a word and goes through the table; the other three are plain values that read_part_props
// stores through the pointers.
Result<Feather, ShapeError> read_feather(const PartNode& part) {
    constexpr Choice<Feather::Side> sides[] = {
        {"both", Feather::Both}, {"inside", Feather::Inside}, {"outside", Feather::Outside}};
    Feather feather;
    TRY(read_part_props(part,
                        {{"sigma", &feather.sigma}, {"offset", &feather.offset}, {"local", &feather.local}}));
    feather.side = TRY(read_choice(part, "side", sides, "페더 방향"));
    return feather;
}

// Property names with a dot, such as start.length, are flat names in the part, not children. Both
// ends have the same three settings.
Result<TaperProfile, ShapeError> read_profile(const PartNode& part) {
    TaperProfile profile;
    TRY(read_part_props(part, {{"amount", &profile.amount},
                               {"start.length", &profile.start.length},
                               {"start.width", &profile.start.width},
                               {"start.ease", &profile.start.ease},
                               {"end.length", &profile.end.length},
                               {"end.width", &profile.end.width},
                               {"end.ease", &profile.end.ease},
                               {"wavelength", &profile.wavelength},
                               {"phase", &profile.phase}}));
    return profile;
}

// Collects what the children of a fill or stroke say.
class Children {
  public:
    // Takes the address of the stroke inside paint, so a stroke must be emplaced before this
    // object is made, and paint must stay in place while it is used. For a fill stroke_ is null,
    // which makes dashes, widths and profiles fall through to the refusal.
    Children(const PartResources& resources, const PartNode& part, PaintSpec& paint)
        : resources_(resources),
          part_(part),
          paint_(paint),
          stroke_(paint.stroke ? &*paint.stroke : nullptr) {}

    // Read by read_paint afterwards to decide whether the part's own colour becomes the brush.
    bool has_brush = false;

    Result<void, ShapeError> read(const PartNode& child) {
        // A second brush fails this test, matches no branch below and is refused as a duplicate.
        if (is_brush(child.kind) && !has_brush) return read_brush(child);
        if (child.kind == "shape_feather" && !paint_.feather) {
            paint_.feather = TRY(read_feather(child));
        } else if (child.kind == "shape_transform" && !has_transform_) {
            paint_.brush_transform = TRY(read_part_transform(child));
            // A flag of its own is needed because a transform that changes nothing still counts as
            // the one allowed.
            has_transform_ = true;
        } else if (child.kind == "shape_dash" && stroke_ && stroke_->style.dashes.empty()) {
            // The empty list of dashes doubles as the mark for no dash yet. That works because
            // read_dash refuses a list without a positive length, so a successful read never
            // leaves it empty.
            DashSpec dash = TRY(read_dash(child));
            stroke_->style.dashes = std::move(dash.lengths);
            stroke_->style.dash_offset = dash.offset;
            stroke_->extras.fit_dashes = dash.fit_segments;
        } else if (child.kind == "shape_width" && stroke_ && !stroke_->profile) {
            // Width points may repeat, unlike the other children, but can't be combined with a
            // profile, whichever of the two comes first. Their order is checked later, in
            // read_stroke.
            const double position = TRY(part_prop_number(child, "position"));
            stroke_->widths.push_back({position, TRY(part_prop_number(child, "factor"))});
        } else if (child.kind == "shape_profile" && stroke_ && !stroke_->profile && stroke_->widths.empty()) {
            stroke_->profile = TRY(read_profile(child));
        } else {
            return fail(fmt_part_issue(child, fill("{}에서 중복되거나 허용되지 않는 자식", part_.kind)));
        }
        return {};
    }

  private:
    Result<void, ShapeError> read_brush(const PartNode& child) {
        constexpr Choice<bool> outsides[] = {{"pad", false}, {"transparent", true}};
        // What happens outside the picture belongs to the paint and not to the brush, so it is
        // read here and not in read_pattern. Other brushes leave clear_outside as it was.
        if (child.kind == "shape_pattern")
            paint_.clear_outside = TRY(read_choice(child, "outside", outsides, "이미지 밖 처리"));
        paint_.brush = TRY(read_brush_part(resources_, child));
        has_brush = true;
        return {};
    }

    const PartResources& resources_;
    const PartNode& part_;
    PaintSpec& paint_;
    // Null for a fill.
    StrokeSpec* stroke_;
    bool has_transform_ = false;
};

Result<SideWidths, ShapeError> read_side_widths(const PartNode& part) {
    SideWidths widths;
    TRY(read_part_props(part, {{"width.top", &widths.top},
                               {"width.right", &widths.right},
                               {"width.bottom", &widths.bottom},
                               {"width.left", &widths.left}}));
    return widths;
}

// Must run after the children have been read, since it checks the width points they added. Values
// are stored as they are read, so on an error the stroke is left partly filled and the caller has
// to drop it.
Result<void, ShapeError> read_stroke(const PartNode& part, StrokeSpec& stroke) {
    constexpr std::string_view bad_cap = "선 끝 모양";
    // The ends of an open line can differ from each other and from the general cap, which is read
    // from the shorter table below. All three report a bad word with the same label.
    constexpr Choice<StrokeCap> ends[] = {{"same", StrokeCap::Same},
                                          {"butt", StrokeCap::Butt},
                                          {"round", StrokeCap::Round},
                                          {"square", StrokeCap::Square},
                                          {"arrow_lines", StrokeCap::ArrowLines},
                                          {"arrow_equilateral", StrokeCap::ArrowEquilateral},
                                          {"triangle_filled", StrokeCap::TriangleFilled},
                                          {"circle_filled", StrokeCap::CircleFilled},
                                          {"diamond_filled", StrokeCap::DiamondFilled}};
    // The error choice only leaves close_open false at this point; nothing is refused here.
    constexpr Choice<bool> open_aligns[] = {{"error", false}, {"figma", true}};
    constexpr Choice<Cap> caps[] = {{"butt", Cap::Butt}, {"square", Cap::Square}, {"round", Cap::Round}};
    constexpr Choice<StrokeAlign> aligns[] = {
        {"inside", StrokeAlign::Inside}, {"center", StrokeAlign::Center}, {"outside", StrokeAlign::Outside}};
    stroke.extras.start_cap = TRY(read_choice(part, "start_cap", ends, bad_cap));
    stroke.extras.end_cap = TRY(read_choice(part, "end_cap", ends, bad_cap));
    stroke.extras.close_open = TRY(read_choice(part, "open_align", open_aligns, "열린 선 안팎 정렬"));
    // The four side widths are read only if sides is on, and the common width is read either way.
    if (TRY(part_prop_bool(part, "sides"))) stroke.extras.sides = TRY(read_side_widths(part));
    stroke.style.width = TRY(part_prop_number(part, "width"));
    stroke.style.join = TRY(read_join(part));
    stroke.style.cap = TRY(read_choice(part, "cap", caps, bad_cap));
    stroke.style.miter_limit = TRY(part_prop_number(part, "miter_limit"));
    // Positions must rise strictly: 0.2 then 0.5 passes, while 0.2 twice is refused. The points
    // aren't sorted for the user.
    if (!keys_strictly_increasing(stroke.widths)) return fail(fmt_part_issue(part, "굵기 조절점 순서"));
    stroke.align = TRY(read_choice(part, "align", aligns, "선 위치"));
    return {};
}

// Most words match the names of the blend modes, except that add stands for Plus.
Result<PaintBlend, ShapeError> read_blend(const PartNode& part) {
    using enum PaintBlend;
    constexpr Choice<PaintBlend> blends[] = {{"normal", Normal},
                                             {"multiply", Multiply},
                                             {"screen", Screen},
                                             {"overlay", Overlay},
                                             {"darken", Darken},
                                             {"lighten", Lighten},
                                             {"color_dodge", ColorDodge},
                                             {"color_burn", ColorBurn},
                                             {"hard_light", HardLight},
                                             {"soft_light", SoftLight},
                                             {"difference", Difference},
                                             {"exclusion", Exclusion},
                                             {"hue", Hue},
                                             {"saturation", Saturation},
                                             {"color", Color},
                                             {"luminosity", Luminosity},
                                             {"add", Plus},
                                             {"erase", Erase}};
    return read_choice(part, "blend", blends, "혼합 모드");
}

// Replaces the stops of a gradient in place. Needs the final brush and srgb_interpolation, so it
// has to run after both are set.
void use_straight_alpha(PaintSpec& paint) {
    const auto expand = [&](auto& gradient) {
        gradient.stops = expand_straight_alpha(gradient.stops, paint.srgb_interpolation);
    };
    // A plain colour and a picture have no stops; the generic lambda takes every other brush, so a
    // new one without stops would need its own case here.
    match(
        paint.brush, [](Rgba&) {}, [](ImageBrush&) {}, expand);
}

}  // namespace

// Reads children first, then the part's own properties, so an error in a child is reported before
// one in the part.
Result<ReadPaint, ShapeError> read_paint(const PartResources& resources, const PartNode& part) {
    constexpr Choice<bool> alphas[] = {{"premultiplied", false}, {"straight", true}};
    ReadPaint result;
    PaintSpec& paint = result.paint;
    // Comes before Children is made, which looks at paint.stroke once, in its constructor.
    if (part.kind == "shape_stroke") paint.stroke.emplace();
    Children children(resources, part, paint);
    for (const PartNode& child : enabled_children(part)) TRY(children.read(child));

    paint.rule = TRY(read_fill_rule(part));
    if (paint.stroke) {
        // The stroke gets the same fill rule as the paint, which is why the rule is read before
        // this block.
        paint.stroke->region = paint.rule;
        TRY(read_stroke(part, *paint.stroke));
    }
    paint.srgb_interpolation = TRY(read_srgb_interpolation(resources, part));
    // Read even when a child supplies the brush, so a bad colour is refused either way and the
    // property counts as used.
    const Rgba color = TRY(part_prop_color(part, "color"));
    if (!children.has_brush) paint.brush = color;
    // Runs after the brush and the colour space are settled. Expanding earlier would mix the new
    // stops in the wrong space.
    if (TRY(read_choice(part, "interp", alphas, "그러데이션 알파 보간"))) use_straight_alpha(paint);
    paint.blend = TRY(read_blend(part));
    // Below goes into the result and not into the paint, because it tells the caller where to put
    // the paint among the others.
    TRY(read_part_props(part, {{"opacity", &paint.opacity}, {"below", &result.below}}));
    return result;
}

// Keeps the lengths in the order of the children and leaves an odd number of them as it is.
Result<DashSpec, ShapeError> read_dash(const PartNode& part) {
    constexpr Choice<bool> fits[] = {{"segment", true}, {"path", false}};
    DashSpec dash;
    for (const PartNode& child : enabled_children(part)) {
        if (child.kind != "shape_dash_length") return fail(unwanted_child(part, child));
        dash.lengths.push_back(TRY(part_prop_number(child, "length")));
    }
    // Also refuses an empty list, as none_of is true for it. Lengths 0 and 0 fail, while 0 and 5
    // pass.
    if (std::ranges::none_of(dash.lengths, [](double length) { return length > 0; }))
        return fail(fmt_part_issue(part, "점선에 양수 길이가 필요하다"));
    dash.fit_segments = TRY(read_choice(part, "fit", fits, "점선 맞춤"));
    dash.offset = TRY(part_prop_number(part, "offset"));
    return dash;
}

}  // namespace stage
