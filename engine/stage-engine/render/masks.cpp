// Cuts the layer's picture with the paths of its masks. Each mask is grown, softened and combined with those
// before it.
#include "stage-engine/render/masks.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "curve/flatten.h"
#include "curve/overlay.h"
#include "stage-engine/render/soft_mask.h"
#include "stage-engine/render/stages.h"
#include "stage-engine/render/vector.h"
#include "stage-gpu/canvas/executor.h"
#include "stage-gpu/passes/masks.h"
#include "stage-gpu/passes/matte.h"
#include "stage-shape/ops/offset.h"

namespace stage {
namespace {

// The simplifying, growing and flattening of paths share this value, so that a grown mask and its
// feather map follow the curve equally closely.
constexpr double outline_tolerance = 0.08;

// `position` counts through the joined list of ready paths and parts. A NaN fails both comparisons
// of `within`, so it is refused like any number out of range.
Result<void, EngineError> check_mask(size_t position, const PathMask& mask) {
    const auto within = [](double value, double low, double high) { return value >= low && value <= high; };
    // Decides which of the two feathers the message names: the vertical one if it is out of range,
    // otherwise the horizontal one.
    const bool wide = !within(mask.feather_y, 0, max_mask_reach);
    if (within(mask.opacity, 0, 1) && within(mask.feather_x, 0, max_mask_reach) && !wide &&
        within(mask.expansion, -max_mask_reach, max_mask_reach))
        return {};
    return invalid(fill("마스크 {}의 불투명도 {}(0~1), 흐림 {}(0~512), 확장 {}(−512~512)을 확인해야 한다",
                        position, mask.opacity, wide ? mask.feather_y : mask.feather_x, mask.expansion));
}

// The area that the mask covers, in white.
Result<FillItem, EngineError> covered_by(const PathMask& mask) {
    constexpr Rgba white = {1, 1, 1, 1};
    // Without an expansion the path is filled as it stands, with its own rule.
    if (mask.expansion == 0) return FillItem{mask.path, {}, white, mask.rule};
    // The mask's rule has to be applied here, because the grown outline below is filled as NonZero
    // whatever the mask says.
    const auto path = simplify_path(mask.path, mask.rule, outline_tolerance);
    if (!path) return invalid(std::string(path.error()));
    const OffsetSource outline = TRY(OffsetSource::from_path(*path, outline_tolerance));
    return FillItem{TRY(outline.move(Join::Round, mask.expansion, 1)), {}, white, FillRule::NonZero};
}

Result<StageTexture, EngineError> paint_mask(FrameRenderer& renderer, const PathMask& mask, uint32_t width,
                                             uint32_t height) {
    // The cast comes first so that the product isn't worked out in 32 bits: 40000 × 40000 × 4 is
    // 6.4 billion, which wouldn't fit.
    const size_t bytes = size_t(width) * height * 4;
    auto pixels = create_pixel_memory(*renderer.gpu, bytes);
    // Starts out transparent, so that whatever the path doesn't touch counts as not covered.
    std::fill_n(pixels.get(), bytes, 0);
    const DrawList items{TRY(covered_by(mask))};
    TRY(paint_pixels(renderer.painter, items, {pixels.get(), width, height, size_t(width) * 4}));
    // `pixels` is empty after this move, so the painting has to be finished before it.
    const Picture picture(std::move(pixels), width, height, PixelRepresentation::SrgbPremul8);
    return TRY(picture.texture(*renderer.gpu));
}

// How much of the mask's feather each texel gets, or nothing if it is the same everywhere.
Result<StageTexture, EngineError> draw_feather_map(FrameRenderer& renderer, const PathMask& mask,
                                                   uint32_t width, uint32_t height) {
    if (mask.points.empty()) return StageTexture();
    auto outline = flatten_path_checked(mask.path, outline_tolerance);
    if (!outline) return invalid(std::string(outline.error()));
    auto map = build_feather_map(*outline, mask.points, width, height);
    if (!map) return invalid(std::string(map.error()));
    // The picture below points at the bytes inside this vector and shares its ownership, which
    // keeps the map alive as long as the picture without another copy.
    auto kept = std::make_shared<std::vector<uint32_t>>(*std::move(map));
    const Picture picture(PixelBytes(kept, reinterpret_cast<const uint8_t*>(kept->data())), width, height,
                          PixelRepresentation::SrgbStraight8);
    return TRY(picture.texture(*renderer.gpu));
}

bool is_soft(const PathMask& mask) {
    return mask.feather_x != 0 || mask.feather_y != 0;
}

// Most masks only cut. Such a mask can be drawn as a matte, which takes a software driver a tenth of the
// time. Returns nothing if the mask has to be faded or combined with earlier ones.
std::optional<MatteMode> as_matte(const PathMask& mask, bool first) {
    // The mask must have a mode. cut_by_paths skips those without one before it calls this.
    const MaskCombine mode{*mask.mode};
    // A matte can only multiply what is left of the picture. That is what Subtract and Intersect
    // do, and the first mask has nothing before it to be combined with.
    const bool multiplies = first || mode == MaskCombine::Subtract || mode == MaskCombine::Intersect;
    if (!multiplies || mask.opacity != 1 || !mask.points.empty()) return std::nullopt;
    // Subtract keeps the outside of a path, and inverting swaps the sides once more. An inverted
    // mask that is subtracted gives true != true, so it keeps the inside and becomes Alpha.
    const bool outside = mask.inverted != (mode == MaskCombine::Subtract);
    return outside ? MatteMode::AlphaInverted : MatteMode::Alpha;
}

// Returns nothing if any of the masks does more than cut.
Result<std::optional<Picture>, EngineError> cut_by_paths(FrameRenderer& renderer, const Picture& picture,
                                                         std::span<const PathMask> masks) {
    const LayerCanvas canvas{.area = {0, 0, picture.width(), picture.height()}};
    std::vector<std::pair<const PathMask*, MatteMode>> plain;
    for (const PathMask& mask : masks) {
        if (!mask.mode) continue;
        // `plain` is still empty until a mask with a mode has been accepted, so masks without one
        // don't count as the first.
        const auto mode = as_matte(mask, plain.empty());
        // A single unsuitable mask rejects the whole set. This loop only decides and draws
        // nothing, so no work is lost when the caller takes the other way.
        if (!mode || (is_soft(mask) && renderer.compositor.executor != &canvas_on_cpu)) return std::nullopt;
        plain.push_back({&mask, *mode});
    }
    // With no masks to apply, the picture is returned unchanged.
    Picture cut = picture;
    for (const auto& [mask, mode] : plain) {
        const DrawList items{TRY(covered_by(*mask))};
        DrawnLayer drawn = TRY(paint_vectors(renderer, picture.width(), picture.height(), items));
        if (drawn.picture && is_soft(*mask))
            drawn = soften_mask(*renderer.gpu, drawn, {picture.width(), picture.height()}, mask->feather_x,
                                mask->feather_y, renderer.compositor.working());
        // The drawn path has a position of its own. It is placed on a canvas of the picture's
        // size, so that matte and picture line up texel by texel.
        const TrackMatte matte{TRY(place_texture_on_canvas(renderer, canvas, drawn, {})), mode};
        // Each matte works on the result of the one before, so coverages multiply. A texel half
        // covered by an intersecting mask and a quarter covered by a subtracted one keeps 0.5 ·
        // 0.75 = 0.375.
        cut = TRY(apply_track_mattes(renderer.compositor, cut, {&matte, 1}));
    }
    return cut;
}

}  // namespace

// Tries the mattes first, and otherwise builds up one coverage texture from all masks and applies
// it once at the end.
Result<Picture, EngineError> apply_layer_masks(FrameRenderer& renderer, const DrawnLayer& drawn,
                                               const MaskSet& whole) {
    const Picture& picture = drawn.picture;
    // The position of the drawn part counts in texels, but masks_of_part expects the corner in the
    // content's units. With x = 100 and texels 2 wide, the corner is at 200.
    const MaskSet set = masks_of_part(whole, {drawn.x * drawn.texel.x, drawn.y * drawn.texel.y}, drawn.texel);
    const uint32_t width = picture.width(), height = picture.height();
    std::vector<PathMask> masks = set.paths;
    // Ready paths come first and the parts follow in their order. The order matters, since each
    // mask is combined with the result of those before it.
    std::ranges::move(TRY(read_mask_part(set)), std::back_inserter(masks));
    // All masks are checked before any is drawn, including those without a mode, which are skipped
    // later.
    for (size_t i = 0; i < masks.size(); ++i) TRY(check_mask(i, masks[i]));
    if (auto cut = TRY(cut_by_paths(renderer, picture, masks))) return *std::move(cut);

    GpuCommands commands(*renderer.gpu);
    StageTexture coverage;
    for (const PathMask& mask : masks) {
        if (!mask.mode) continue;
        // Inside the loop, `drawn` is the mask's own texture and hides the parameter of that name.
        StageTexture drawn = TRY(paint_mask(renderer, mask, width, height));
        const StageTexture widths = TRY(draw_feather_map(renderer, mask, width, height));
        // The feather is applied in two passes, one for each axis, and both read the same map of
        // widths. The second pass has to start from the result of the first.
        drawn = TRY(feather_mask(commands, drawn, false, float(mask.feather_x), widths));
        drawn = TRY(feather_mask(commands, drawn, true, float(mask.feather_y), widths));
        coverage = TRY(
            combine_mask(commands, drawn, coverage, MaskCombine(*mask.mode), mask.opacity, mask.inverted));
    }
    if (!coverage) return picture;
    const StageTexture cut = TRY(apply_mask(commands, TRY(picture.texture(*renderer.gpu)), coverage));
    // The passes of all masks were recorded into the same commands, which have to be submitted
    // before the texture is handed out.
    TRY(commands.submit());
    return Picture(cut, picture.representation());
}

}  // namespace stage
