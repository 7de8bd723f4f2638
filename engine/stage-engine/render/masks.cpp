// The layer's picture is cut by the paths of its masks, each grown, softened and combined with those before
// it.
#include "stage-engine/render/masks.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "curve/flatten.h"
#include "stage-engine/render/stages.h"
#include "stage-gpu/masks.h"

namespace stage {
namespace {

constexpr double outline_tolerance = 0.08;

Result<void, EngineError> check_mask(size_t position, const PathMask& mask) {
    const auto within = [](double value, double low, double high) { return value >= low && value <= high; };
    const bool wide = !within(mask.feather_y, 0, max_mask_texels);
    if (within(mask.opacity, 0, 1) && within(mask.feather_x, 0, max_mask_texels) && !wide &&
        within(mask.expansion, -max_mask_texels, max_mask_texels))
        return {};
    return invalid(fill("마스크 {}의 불투명도 {}(0~1), 흐림 {}(0~512), 확장 {}(−512~512)을 확인해야 한다",
                        position, mask.opacity, wide ? mask.feather_y : mask.feather_x, mask.expansion));
}

// Grown by whole texels, the outline of a point is an octagon.
Result<StageTexture, EngineError> spread_by(GpuCommands& commands, StageTexture mask, int texels,
                                            MaskFilter filter) {
    if (texels == 0) return mask;
    const int diagonal = std::min((texels - 1) / 2, int(std::round(texels * 0.2928932188134524)));
    const int axis = texels - 2 * diagonal;
    const std::pair<MaskStep, int> ways[] = {
        {{1, 0}, axis}, {{0, 1}, axis}, {{1, 1}, diagonal}, {{1, -1}, diagonal}};
    for (const auto& [way, reach] : ways)
        for (int done = 0; done < reach;) {
            const int step = std::min(2 * done + 1, reach - done);
            mask = TRY(spread_mask(commands, mask, filter, {way.x * step, way.y * step}));
            done += step;
        }
    return mask;
}

Result<StageTexture, EngineError> expand_mask(GpuCommands& commands, const StageTexture& mask,
                                              double expansion) {
    const MaskFilter filter = expansion > 0 ? MaskFilter::Dilate : MaskFilter::Erode;
    const double whole = std::floor(std::abs(expansion)), rest = std::abs(expansion) - whole;
    const StageTexture spread = TRY(spread_by(commands, mask, int(whole), filter));
    if (rest == 0) return spread;
    const StageTexture more = TRY(spread_by(commands, mask, int(whole) + 1, filter));
    return TRY(mix_masks(commands, spread, more, float(rest)));
}

Result<StageTexture, EngineError> paint_mask(FrameRenderer& renderer, const PathMask& mask, uint32_t width,
                                             uint32_t height) {
    const size_t bytes = size_t(width) * height * 4;
    auto pixels = create_pixel_memory(*renderer.gpu, bytes);
    std::fill_n(pixels.get(), bytes, 0);
    const DrawList items{FillItem{mask.path, {}, {1, 1, 1, 1}, mask.rule}};
    TRY(paint_pixels(renderer.painter, items, {pixels.get(), width, height, size_t(width) * 4}));
    const Picture picture(std::move(pixels), width, height, PixelRepresentation::SrgbPremul8);
    return TRY(picture.texture(*renderer.gpu));
}

// For each texel how much of the mask's feather it gets; none where that is the same everywhere.
Result<StageTexture, EngineError> draw_feather_map(FrameRenderer& renderer, const PathMask& mask,
                                                   uint32_t width, uint32_t height) {
    if (mask.points.empty()) return StageTexture();
    auto outline = flatten_path_checked(mask.path, outline_tolerance);
    if (!outline) return invalid(std::string(outline.error()));
    auto map = build_feather_map(*outline, mask.points, width, height);
    if (!map) return invalid(std::string(map.error()));
    auto kept = std::make_shared<std::vector<uint32_t>>(*std::move(map));
    const Picture picture(PixelBytes(kept, reinterpret_cast<const uint8_t*>(kept->data())), width, height,
                          PixelRepresentation::SrgbStraight8);
    return TRY(picture.texture(*renderer.gpu));
}

}  // namespace

Result<Picture, EngineError> apply_layer_masks(FrameRenderer& renderer, const Picture& picture,
                                               const MaskSet& set) {
    const uint32_t width = picture.width(), height = picture.height();
    std::vector<PathMask> masks = set.paths;
    std::ranges::move(TRY(read_mask_part(set)), std::back_inserter(masks));
    GpuCommands commands(*renderer.gpu);
    StageTexture coverage;
    for (size_t i = 0; i < masks.size(); ++i) {
        const PathMask& mask = masks[i];
        TRY(check_mask(i, mask));
        if (!mask.mode) continue;
        StageTexture drawn = TRY(paint_mask(renderer, mask, width, height));
        if (mask.expansion != 0) drawn = TRY(expand_mask(commands, drawn, mask.expansion));
        const StageTexture widths = TRY(draw_feather_map(renderer, mask, width, height));
        drawn = TRY(feather_mask(commands, drawn, false, float(mask.feather_x), widths));
        drawn = TRY(feather_mask(commands, drawn, true, float(mask.feather_y), widths));
        coverage = TRY(
            combine_mask(commands, drawn, coverage, MaskCombine(*mask.mode), mask.opacity, mask.inverted));
    }
    if (!coverage) return picture;
    const StageTexture cut = TRY(apply_mask(commands, TRY(picture.texture(*renderer.gpu)), coverage));
    TRY(commands.submit());
    return Picture(cut, picture.representation());
}

}  // namespace stage
