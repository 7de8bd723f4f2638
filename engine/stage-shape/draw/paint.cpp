/*
 * Turns one paint of a path into draw items. It first works out the area to fill, which is the
 * path itself, a path with a stroke style, or a finished stroke outline. Then it opens groups for
 * blending, opacity, feather and clips, adds the shape inside them, and closes as many groups as
 * it opened. Dash pieces and path elements are added to totals in the output, so their limits span
 * all paints drawn into it.
 */
#include "stage-shape/draw/paint.h"

#include <algorithm>

#include "base/match.h"
#include "curve/measure.h"
#include "curve/rect.h"
#include "curve/stroke/stroker.h"
#include "stage-shape/ops/flat_size.h"
#include "stage-shape/stroke/outline.h"
#include "stage-shape/stroke/width.h"

namespace stage {

namespace {

constexpr uint64_t max_output_elements = 1'000'000;

// ---- The area of a paint

bool all_closed(PathView path) {
    return std::ranges::all_of(split_subpaths(path), &PathView::closed);
}

// Gives the width factors along the path, from the taper profile or from the stroke's own points,
// but not from both. The width passed in is already doubled for an aligned stroke: a width of 10
// with factor 3 is tested as 20 * 3 = 60.
Result<std::vector<WidthPoint>, ShapeError> width_points(const Path& path, const StrokeSpec& stroke,
                                                         double width) {
    if (stroke.profile) {
        if (!stroke.widths.empty()) return fail("굵기 조절점과 테이퍼 중복");
        const double length = arc_length(path, 0.01);
        if (length == 0) return std::vector{WidthPoint{}};  // a line that has only just been started
        auto points = TRY(build_taper_profile(*stroke.profile, length));
        for (const WidthPoint& point : points)
            if (!(width * point.factor <= max_stroke_width)) return fail("테이퍼 굵기 초과");
        return points;
    }
    // The negated test also refuses NaN. A factor of 0 is allowed.
    for (const WidthPoint& point : stroke.widths)
        if (!(point.position >= 0 && point.position <= 1 && point.factor >= 0 &&
              width * point.factor <= max_stroke_width))
            return fail("테이퍼 위치 또는 굵기");
    // Two points at the same position are refused, not merged.
    if (!keys_strictly_increasing(stroke.widths)) return fail("테이퍼 위치 또는 굵기");
    return stroke.widths;
}

// Returns the path with its stroke style where that is enough, and builds the outline only for
// varying widths or when the context asks for it.
Result<StrokeOutline, ShapeError> plain_stroke(const Path& path, const StrokeSpec& stroke,
                                               const StrokeContext& context) {
    TRY(check_stroke_style(stroke.style));
    // The total is a reference to the one in the output, so it changes even though the context is
    // const. Part pieces are rounded up: an estimate of 2.5 adds 3.
    context.dash_piece_total += uint64_t(std::ceil(TRY(estimate_dashes(stroke.style, path))));
    if (context.dash_piece_total > max_dash_piece_total) return fail("전체 점선 조각 수 초과");
    const bool varies = stroke.profile || !stroke.widths.empty();
    StrokeStyle style = stroke.style;
    // A stroke lies half on each side of its path, so it is doubled and the unwanted half is cut
    // off later: 10 inside becomes 20, with 10 on either side. An open line has no inside to keep.
    if (stroke.align != StrokeAlign::Center) {
        if (!all_closed(path)) return fail("열린 선의 안팎 정렬");
        style.width *= 2;
    }
    if (!varies && !context.needs_outline)
        return StrokeOutline{path, FillRule::NonZero, std::move(style), stroke.align};

    Polylines outline;
    if (varies) {
        outline = TRY(build_variable_stroke(path, style, TRY(width_points(path, stroke, style.width)),
                                            context.tolerance));
    } else {
        // Has to come before stroke_path, which would otherwise build the outline however large it
        // became.
        TRY(check_outline_size(path, style.width, context.tolerance));
        stroke_path(path, style, {}, context.tolerance, outline);
    }
    return align_outline(outline, path, stroke, context);
}

// The outline is needed to clip a feather to one side, and to fit a picture to the stroke.
bool needs_outline(const PaintSpec& paint) {
    // Reads paint.stroke for pictures in Fit mode, so it may only be called for a paint with a
    // stroke. build_area returns before this when there is none.
    const auto* image = std::get_if<ImageBrush>(&paint.brush);
    return (paint.feather && paint.feather->side != Feather::Both) ||
           (image && image->mode == ImageMode::Fit && paint.stroke->align != StrokeAlign::Center);
}

Result<StrokeOutline, ShapeError> build_area(ShapeDrawOutput& output, const Path& path,
                                             const PaintSpec& paint, const Affine& transform,
                                             const PathSource* single_source) {
    if (!paint.stroke) return StrokeOutline{path, paint.rule};
    const StrokeSpec& stroke = *paint.stroke;
    if (stroke.extras.any() && stroke.profile) return fail("피그마 선 옵션은 테이퍼와 함께 쓸 수 없다");
    const double tolerance = TRY(flatten_tolerance_for_transform(transform, output.scale));
    const StrokeContext context{tolerance, single_source, needs_outline(paint), output.dash_piece_total};
    return stroke.extras.any() ? build_stroke_outline(path, stroke, context)
                               : plain_stroke(path, stroke, context);
}

// ---- The groups around it

struct Groups {
    // The number of pops that build_shape_paint must add after the shape.
    size_t count = 0;
    Affine transform;  // for the shape inside them
};

// The shape is clipped before it is blurred and moved, so that the blur shows on only one side of its border.
Result<void, ShapeError> push_feather(ShapeDrawOutput& output, const StrokeOutline& area,
                                      const Feather& feather, Groups& groups) {
    if (!(feather.sigma >= 0) || !std::isfinite(feather.sigma) || !is_finite(feather.offset))
        return fail("페더 크기 또는 이동량");
    if (feather.side != Feather::Both) {
        // Uses the transform from before the offset is added below, so the clip stays at the
        // original border while the shape moves.
        push_clip_item(output, area.path, groups.transform, area.rule, feather.side == Feather::Outside);
        ++groups.count;
    }
    // A local sigma grows with the shape: 2 under a scale of 3 becomes 6. The result is tested
    // again because the product or the change to float can overflow.
    const float sigma = float(feather.sigma * (feather.local ? largest_scale(groups.transform) : 1));
    if (!std::isfinite(sigma)) return fail("페더 배율");
    // A sigma of 0 needs no blur group, but the clip and the offset still apply.
    if (sigma > 0) {
        output.items.push_back(PushBlur{sigma});
        ++groups.count;
    }
    const Affine moved = Affine::translate(feather.offset);
    // A local offset is applied before the shape's transform, the other kind after it: under a
    // scale of 2, an offset of 5 moves the shape by 10 or by 5.
    groups.transform = feather.local ? groups.transform * moved : moved * groups.transform;
    return {};
}

// The area of a brush's picture, if nothing may be drawn outside it.
std::optional<Path> paint_reference_rect(const PaintSpec& paint, const Path& path) {
    const auto* image = std::get_if<ImageBrush>(&paint.brush);
    if (!image || !paint.clear_outside) return std::nullopt;
    if (image->mode == ImageMode::Pad)
        return rect_path({0, 0}, {double(image->width), double(image->height)});
    if (image->mode != ImageMode::Fit) return std::nullopt;
    const Box box = bounding_box(path);
    // An empty box returns an empty path and not nullopt, so a clip is still pushed and nothing
    // shows.
    return box.empty() ? Path{} : rect_path(box.min, box.max);
}

// Opens the groups from the outside in. The feather must come before the last two clips, because
// it changes groups.transform and they have to move with the shape.
Result<Groups, ShapeError> push_groups(ShapeDrawOutput& output, const Path& path, const StrokeOutline& area,
                                       const PaintSpec& paint, const Affine& transform) {
    Groups groups{0, transform};
    if (paint.blend != PaintBlend::Normal) {
        output.items.push_back(PushBlend{paint.blend});
        ++groups.count;
    }
    groups.count += TRY(push_opacity_item(output, paint.opacity));
    if (paint.feather) TRY(push_feather(output, area, *paint.feather, groups));
    if (std::optional<Path> rect = paint_reference_rect(paint, area.path)) {
        push_clip_item(output, std::move(*rect), groups.transform * paint.brush_transform, FillRule::NonZero,
                       false);
        ++groups.count;
    }
    // Cuts the doubled stroke back to one side of the original path. The clip is inverted to keep
    // the outer half.
    if (area.cut != StrokeAlign::Center) {
        push_clip_item(output, path, groups.transform, paint.stroke->region,
                       area.cut == StrokeAlign::Outside);
        ++groups.count;
    }
    return groups;
}

}  // namespace

Result<void, ShapeError> build_shape_paint(ShapeDrawOutput& output, const Path& path, const PaintSpec& paint,
                                           const Affine& transform, const PathSource* single_source) {
    if (!is_finite(transform) || !is_finite(paint.brush_transform)) return fail("도형 또는 붓 변형");
    StrokeOutline area = TRY(build_area(output, path, paint, transform, single_source));
    if (area.path.empty()) return {};  // a path trimmed to nothing has no area that a picture could fill
    TRY(check_path_limits(area.path));
    // Counts the area as it is output, so a built outline adds its own verbs and not those of the
    // source path.
    output.path_element_total += area.path.verbs.size() + 1;
    if (output.path_element_total > max_output_elements) return fail("출력 경로 원소 수 초과");
    const Groups groups = TRY(push_groups(output, path, area, paint, transform));
    // push_groups reads area, so its path and stroke can be moved out only now.
    output.items.push_back(std::make_shared<const ShapeItem>(
        ShapeItem{std::move(area.path), std::move(area.stroke), paint.brush, groups.transform,
                  paint.brush_transform, paint.srgb_interpolation, area.rule}));
    push_pop_items(output, groups.count);
    return {};
}

// Opens a group that the caller must count and close with push_pop_items.
void push_clip_item(ShapeDrawOutput& output, Path path, const Affine& transform, FillRule rule,
                    bool inverse) {
    output.items.push_back(PushClip{std::move(path), transform, rule, inverse});
}

// Returns how many groups it opened, 0 or 1, for the caller to add to its pops. An opacity of 1 or
// more needs none, and a negative one is raised to 0.
Result<size_t, ShapeError> push_opacity_item(ShapeDrawOutput& output, float opacity) {
    if (!std::isfinite(opacity)) return fail("불투명도");
    if (opacity >= 1) return 0;
    output.items.push_back(PushOpacity{std::max(opacity, 0.f)});
    return 1;
}

void push_pop_items(ShapeDrawOutput& output, size_t count) {
    output.items.insert(output.items.end(), count, Pop{});
}

}  // namespace stage
