/*
 * Turns the mask parts of a layer into PathMasks measured in the texels of a picture. A part's
 * kind and properties are checked first, then its path is mapped by `to_content` and its lengths
 * are scaled to match. A MaskSet may also hold finished paths, which are not mapped when the parts
 * are read. To get both into the coordinates of a drawn part, masks_of_part has to be called
 * before read_mask_part. The reach is worked out from the same masks.
 */
#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "stage-core/value/prop_def.h"
#include "stage-engine/render/masks.h"
#include "stage-kinds/masks.h"
#include "stage-shape/geometry.h"

namespace stage {
namespace {

Result<void, EngineError> check_mask_kind(const PartNode& part, const PartKindDef& kind) {
    // Children are accepted only where the kind allows them. They are not checked here themselves,
    // but when they are read.
    if (part.kind != kind.name || (!kind.children && !part.children.empty()))
        return invalid(fill("마스크 부품 {}의 종류 {} 또는 자식이 잘못됐다. 이 위치에는 {}가 필요하다",
                            part.id, part.kind, kind.name));
    for (const auto& [name, value] : part.props) {
        const PropDef* def = find_prop_def_in_list(kind.props, name);
        if (!def) return invalid(fill("마스크 {}의 속성 {}를 알 수 없다", part.id, name));
        if (auto checked = check_prop_value(*def, value); !checked)
            return invalid(fill("마스크 {}의 {}", part.id, fmt_value_error(checked.error())));
    }
    return {};
}

// Turns the error of a property into an EngineError, so that the readers below can pass it on with
// TRY.
template <class T>
Result<T, EngineError> value_of(Result<T, PartPropError> read) {
    if (!read) return invalid(fmt_part_prop_error(read.error()));
    return *std::move(read);
}

Result<std::vector<FeatherPoint>, EngineError> read_feather_points(const PartNode& mask) {
    // The list of kinds must have the mask itself at index 0 and its feather points at index 1.
    const PartKindDef& kind = mask_part_kinds()[1];
    std::vector<FeatherPoint> points;
    for (const PartNode& part : mask.children) {
        // Skipped before the check, so a disabled point can't make the mask fail.
        if (!part.enabled) continue;
        TRY(check_mask_kind(part, kind));
        // The two scales are factors of the mask's feather and not lengths, so they aren't
        // converted to texels later.
        points.push_back({TRY(value_of(part_prop_number(part, "position"))),
                          float(TRY(value_of(part_prop_number(part, "scale.x")))),
                          float(TRY(value_of(part_prop_number(part, "scale.y"))))});
    }
    return points;
}

Result<Path, EngineError> read_mask_path(const PartNode& part, const Affine& to_content, bool has_points) {
    const PathValue& value = *TRY(value_of(part_prop_path(part)));
    if (!value.closed) return invalid(fill("마스크 {}의 경로가 열려 있다", part.id));
    const size_t count = value.points.size();
    // Two vertices are enough, because curved segments between them can enclose an area. An empty
    // path has nothing for feather points to sit on.
    if (count == 1 || (count == 0 && has_points))
        return invalid(
            fill("마스크 {}의 정점이 {}개다. 페더 조절점이 없는 빈 경로나 정점 두 개 이상이 필요하다",
                 part.id, count));
    if (count == 0) return Path();
    return TRY(build_shape_source_path({.geometry = value, .transform = to_content}));
}

// Converts lengths from the document to the picture.
Result<void, EngineError> scale_mask(PathMask& mask, const Affine& to_content, std::string_view part) {
    // Each feather grows with its own axis, while the expansion has no direction and uses the root
    // of the change in area. Scaling by 2 across and 8 down multiplies the feathers by 2 and 8,
    // and the expansion by √16 = 4.
    const double scale = std::sqrt(std::abs(to_content.determinant()));
    // Kept from before the scaling, so that the message shows the numbers from the document.
    const double feather = std::max(mask.feather_x, mask.feather_y), expansion = mask.expansion;
    mask.feather_x *= std::hypot(to_content.a, to_content.b);
    mask.feather_y *= std::hypot(to_content.c, to_content.d);
    mask.expansion *= scale;
    if (std::max({mask.feather_x, mask.feather_y, std::abs(mask.expansion)}) <= max_mask_reach) return {};
    return invalid(fill("마스크 {}의 배율 {}, 페더 {}, 확장 {}을 텍셀 범위로 바꿀 수 없다", part, scale,
                        feather, expansion));
}

Result<PathMask, EngineError> read_mask(const PartNode& part, const Affine& to_content) {
    const auto number = [&](std::string_view name) { return value_of(part_prop_number(part, name)); };
    const PartKindDef& kind = mask_part_kinds()[0];
    TRY(check_mask_kind(part, kind));
    PathMask mask;
    // Only enabled children count as feather points here, just as in read_feather_points.
    mask.path = TRY(read_mask_path(part, to_content, std::ranges::any_of(part.children, &PartNode::enabled)));
    mask.points = TRY(read_feather_points(part));
    const std::string_view mode = TRY(value_of(part_prop_text(part, "mode")));
    const auto modes = find_prop_def_in_list(kind.props, "mode")->choices;
    // The mode is stored as its position among the choices, and apply_layer_masks casts it to
    // MaskCombine, so both must keep the same order. "none" leaves it unset, and the mask is then
    // skipped when drawing.
    if (mode != "none") mask.mode = uint8_t(std::ranges::find(modes, mode) - modes.begin());
    if (TRY(value_of(part_prop_text(part, "fill_rule"))) == "even_odd") mask.rule = FillRule::EvenOdd;
    mask.inverted = TRY(value_of(part_prop_bool(part, "inverted")));
    mask.opacity = float(TRY(number("opacity")));
    mask.expansion = TRY(number("expansion"));
    mask.feather_x = TRY(number("feather.x"));
    mask.feather_y = TRY(number("feather.y"));
    // Has to come after all lengths are read. From here on they are in texels.
    TRY(scale_mask(mask, to_content, part.id));
    return mask;
}

}  // namespace

Result<std::vector<PathMask>, EngineError> read_mask_part(const MaskSet& set) {
    std::vector<PathMask> masks;
    for (const PartNode& part : set.masks)
        if (part.enabled) masks.push_back(TRY(read_mask(part, set.to_content)));
    return masks;
}

MaskSet masks_of_part(MaskSet set, Point corner, Point texel) {
    // The corner is moved to the origin before the division by the texel size. With a corner at
    // 200 and texels 2 wide, a point at 260 comes to (260 − 200) / 2 = 30.
    const Affine to_part = Affine::scale(1 / texel.x, 1 / texel.y) * Affine::translate(-corner);
    if (to_part == Affine()) return set;
    set.to_content = to_part * set.to_content;
    // The parts need only the new `to_content`, but finished paths have to be changed point by
    // point. Their feather points hold factors, which stay the same.
    for (PathMask& mask : set.paths) {
        for (Point& point : mask.path.points) point = to_part * point;
        mask.feather_x /= texel.x, mask.feather_y /= texel.y, mask.expansion /= texel.x;
    }
    return set;
}

// Takes the largest reach and not the sum, since each mask is drawn from its own path and not from
// the result of another.
Result<int64_t, EngineError> reach_of_masks(const MaskSet& set) {
    std::vector<PathMask> masks = TRY(read_mask_part(set));
    masks.insert(masks.end(), set.paths.begin(), set.paths.end());
    double reach = 0;
    for (const PathMask& mask : masks) {
        // Starts at 1, so points that narrow the feather don't reduce the reach. With an expansion
        // of −10, feathers of 20 and 5 and a point that scales by 3, it is 10 + 1.2 · 3 · 20 = 82.
        double widest = 1;  // points on the path may widen its feather
        for (const FeatherPoint& point : mask.points)
            widest = std::max({widest, double(point.scale_x), double(point.scale_y)});
        // A feather softens over 3 · 0.37 of its width.
        reach = std::max(reach,
                         std::abs(mask.expansion) + 1.2 * widest * std::max(mask.feather_x, mask.feather_y));
    }
    // Finished paths haven't been through check_mask yet, so their feathers may be huge. The limit
    // keeps the conversion to an integer within range.
    return int64_t(std::ceil(std::min(reach, 4 * max_mask_reach)));
}

}  // namespace stage
