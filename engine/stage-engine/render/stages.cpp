/*
 * Takes a layer from its own content to a picture that is ready for the canvas. Mattes are drawn
 * first, then the content, which passes through masks, effects and plane and is finally cut by the
 * mattes. An adjustment layer instead turns its content into coverage on the canvas and runs its
 * effects on the picture below. The steps hand on a DrawnLayer, whose position and texel size say
 * how its picture lies on the layer's grid or the canvas. The slots in the LayerCache are shared
 * by the content and the mattes.
 */
#include "stage-engine/render/stages.h"

#include "stage-engine/render/masks.h"
#include "stage-engine/scene/space/plane.h"
#include "stage-engine/scene/stages.h"
#include "stage-gpu/passes/adjust.h"
#include "stage-gpu/passes/matte.h"

namespace stage {
namespace {

// The first inner slot is for the layer's own content, the others are for its mattes.
LayerSlot& inner_slot(LayerCache& inner, size_t index) {
    // Growing the vector moves its slots, so a reference from an earlier call may no longer be
    // used after a call with a larger index.
    if (inner.slots.size() <= index) inner.slots.resize(index + 1);
    return inner.slots[index];
}

// Mattes are drawn on the canvas of the layer that they cut. An invisible matte covers nothing.
Result<std::vector<TrackMatte>, EngineError> render_track_mattes(FrameRenderer& renderer,
                                                                 const LayerCanvas& canvas,
                                                                 std::span<const LayerMatte> mattes,
                                                                 LayerCache& inner) {
    const LayerCanvas alone{.area = canvas.area, .depth = canvas.depth + 1};
    std::vector<TrackMatte> rendered;
    for (const LayerMatte& matte : mattes) {
        // Index 0 stays free for the content, so the first matte gets slot 1. The position in the
        // list decides the slot, so a matte finds its earlier drawing again as long as the order
        // stays the same.
        LayerSlot& slot = inner_slot(inner, rendered.size() + 1);
        if (!slot.inner) slot.inner = std::make_unique<LayerCache>();
        rendered.push_back(
            {TRY(render_layer_group(renderer, alone, {matte.layer}, *slot.inner)), matte.mode});
    }
    return rendered;
}

// Draws the picture through `transform` into a new one that has exactly the canvas's area. The
// final `true` marks it as lying on the canvas, so its position is no longer in the layer's
// pixels.
Result<DrawnLayer, EngineError> place_on_canvas(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                const DrawnLayer& drawn, const Affine& transform) {
    const LayerCanvas alone{.area = canvas.area};
    return DrawnLayer{TRY(place_texture_on_canvas(renderer, alone, drawn, transform)), canvas.area.x,
                      canvas.area.y, true};
}

Result<DrawnLayer, EngineError> cut_by_mattes(FrameRenderer& renderer, const LayerCanvas& canvas,
                                              DrawnLayer drawn, const Affine& transform,
                                              std::span<const TrackMatte> mattes) {
    // Mattes are in canvas pixels, so the layer must be placed there before it can be cut. Without
    // mattes it stays as it is, and a missing picture has nothing to cut.
    if (mattes.empty() || !drawn.picture) return drawn;
    drawn = TRY(place_on_canvas(renderer, canvas, drawn, transform));
    drawn.picture = TRY(apply_track_mattes(renderer.compositor, drawn.picture, mattes));
    return drawn;
}

// Draws the layer's content. Masks, effects and planes need a picture of exactly one `part`, since they rely
// on its borders; masks and effects also need it in the working format. If the part is too large for a
// texture, `texel` says how many of its pixels each texel covers on each side.
Result<DrawnLayer, EngineError> draw_inner(FrameRenderer& renderer, const LayerCanvas& canvas,
                                           const SceneLayer& layer, LayerSlot& slot,
                                           const std::optional<PixelRect>& part, double texel) {
    const auto& staged = std::get<StagedContent>(layer.content->kind);
    SceneLayer inner{.content = staged.inner};
    const Point texels{texel, texel};
    // The area is counted in texels, and the content is shrunk to match. A part of 10000×4000 at
    // the origin with a texel of 2 is drawn as 5000×2000, with a scale of 1/2.
    LayerCanvas own{.area = in_texels(part.value_or(whole_area(measure_layer_node(inner))), texels),
                    .depth = canvas.depth + 1};
    inner.transform = Affine::scale(1 / texel, 1 / texel);
    // Nothing here relies on the picture's borders, so the content can be drawn for the real
    // canvas with the layer's transform. A plane needs the content in its own pixels instead.
    if (!part && !staged.stages.plane) {
        own.area = canvas.area;
        inner.transform = layer.transform;
    }
    const DrawnLayer drawn = TRY(draw_layer(renderer, own, inner, {}, slot));
    // The drawing can be passed on without a copy only if its texel size, borders and format are
    // what the next steps expect. Otherwise it is drawn once more into a picture of exactly that
    // area.
    const bool fits =
        drawn.picture && drawn.texel == texels &&
        PixelRect{drawn.x, drawn.y, drawn.picture.width(), drawn.picture.height()} == own.area &&
        drawn.picture.representation() == renderer.compositor.working();
    if (!part || fits) return drawn;
    return DrawnLayer{.picture = TRY(place_texture_on_canvas(renderer, own, drawn, inner.transform)),
                      .x = own.area.x,
                      .y = own.area.y,
                      .texel = texels,
                      .coarse = texel > 1};
}

Result<DrawnLayer, EngineError> project(FrameRenderer& renderer, const LayerCanvas& canvas,
                                        const SceneLayer& layer, const DrawnLayer& drawn) {
    if (!drawn.picture) return drawn;
    const LayerPlane& plane = *stages_of(*layer.content).plane;
    // Turns the position and size back into the layer's pixels: with a texel of 2, a picture at 10
    // that is 500 wide lies at 20 and is 1000 wide.
    const auto [across, down] = drawn.texel;
    const PixelRect picture{int32_t(drawn.x * across), int32_t(drawn.y * down),
                            uint32_t(drawn.picture.width() * across),
                            uint32_t(drawn.picture.height() * down)};
    // Without a view, the plane only has a finished projection, which fits the whole content and
    // can't be worked out again for another area. Effects that enlarge the picture therefore end
    // in this error.
    if (!plane.view && picture != whole_area(measure_layer_node(layer)))
        return invalid("크기가 바뀐 효과 결과를 투영하려면 원래 카메라와 평면 설정이 필요하다");
    DrawnPlane seen = TRY(project_picture(plane, picture, layer.transform, canvas.area));
    if (seen.area.empty()) return DrawnLayer{};
    // The projection counts in layer pixels, but the texture is read in texels. The points are
    // divided and the matching matrix columns multiplied by the same factor, so that their
    // product, the place on the canvas, stays the same.
    for (PlanePoint& point : seen.projection.points) point.u /= across, point.v /= down;
    for (auto& row : seen.projection.matrix) row[0] *= across, row[1] *= down;
    const Picture projected =
        TRY(render_projected_plane(renderer.compositor, seen.area.width, seen.area.height, seen.projection,
                                   drawn.picture, renderer.frame.final_quality));
    return DrawnLayer{.picture = projected,
                      .x = seen.area.x,
                      .y = seen.area.y,
                      .on_canvas = !plane.view,
                      .region = drawn.region,
                      .texel = {seen.texel, seen.texel}};
}

// Returns the canvas below, changed where the layer covers it.
Result<DrawnLayer, EngineError> adjust(FrameRenderer& renderer, const LayerCanvas& canvas,
                                       const SceneLayer& layer, const DrawnLayer& coverage,
                                       const Picture& below, const EffectRegions& regions) {
    // The effects of an adjustment work on the picture behind it, so there must be one.
    if (!below) return invalid("조정할 뒤 그림이 없다");
    const PixelRect& area = canvas.area;
    const DrawnLayer behind{below, area.x, area.y, true};
    DrawnLayer processed = TRY(run_effect_stages(renderer, canvas, layer, behind, below, regions));
    const Picture& picture = processed.picture;
    // Effects may return a picture with other borders. It is brought back to the canvas's area,
    // which `below` and the coverage have too, before the three are combined.
    if (PixelRect{processed.x, processed.y, picture.width(), picture.height()} != area)
        processed = TRY(place_on_canvas(renderer, canvas, processed, {}));
    return DrawnLayer{TRY(run_adjustment_pass(renderer.compositor, below, processed.picture, coverage.picture,
                                              layer.opacity)),
                      area.x, area.y, true};
}

}  // namespace

Result<DrawnLayer, EngineError> run_layer_stages(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                 const SceneLayer& layer, const Picture& below,
                                                 const std::optional<PixelRect>& seen, LayerCache& inner) {
    const auto& staged = std::get<StagedContent>(layer.content->kind);
    const Stages& stages = staged.stages;
    const EffectRegions regions = plan_effect_regions(stages, seen);
    const PixelRect content = whole_area(measure_layer_node(layer));
    // Nothing of the content can be seen, so nothing is drawn, but the region is noted with the
    // empty result. For an adjustment, the input lies on the canvas and can't be compared with the
    // content.
    if (regions.input && !stages.adjustment && irect_intersection(*regions.input, content).empty())
        return DrawnLayer{.region = regions.seen};

    LayerCanvas cut = canvas;  // only if there are mattes
    // Mattes are needed only where the layer can change the canvas. An adjustment returns the
    // whole canvas, so its mattes must cover all of it.
    if (!stages.mattes.empty() && !stages.adjustment) cut.area = touched_part(canvas.area, layer);
    const std::vector<TrackMatte> mattes = TRY(render_track_mattes(renderer, cut, stages.mattes, inner));
    // Fetched only after the mattes are drawn, since adding their slots could move this one in
    // memory.
    LayerSlot& slot = inner_slot(inner, 0);
    // The content is drawn through the layer's transform at once, and only the mattes are applied
    // to it on this path.
    if (stages.continuous) {
        if (!slot.inner) slot.inner = std::make_unique<LayerCache>();
        const DrawnLayer drawn =
            TRY(rasterise_continuously(renderer, canvas, *staged.inner, layer.transform, *slot.inner));
        return cut_by_mattes(renderer, cut, drawn, layer.transform, mattes);
    }

    const bool fits = fits_texture(content);
    // Whether the next steps need a picture with exact borders. Effects of an adjustment don't
    // count, as they get the canvas instead of the content. A plane needs it if it has no view or
    // if the content is too large for a texture.
    const bool whole = stages.masks || (!stages.effects.empty() && !stages.adjustment) ||
                       (stages.plane && (!stages.plane->view || !fits));
    EffectRegions own = regions;  // on the layer's own picture, while an adjustment works on the canvas
    // `regions` describes what the effects read of the canvas. The content is only coverage here,
    // so what matters is the part of it that the canvas shows.
    if (stages.adjustment)
        own = {.seen = {}, .outputs = {}, .input = layer_screen_rect(canvas.area, layer.transform)};
    const int64_t reach = stages.masks && !fits ? TRY(reach_of_masks(*stages.masks)) : 0;
    const PixelRect input = input_of_stages(stages, own, content, reach);
    // With no coverage, an adjustment leaves the canvas as it was, so the picture below is
    // returned unchanged. Other layers become an empty result.
    if (whole && input.empty()) {
        if (stages.adjustment) return DrawnLayer{below, canvas.area.x, canvas.area.y, true};
        return DrawnLayer{.region = regions.seen};
    }
    const uint32_t texel = whole ? texel_for(stages, own, input) : 1;
    DrawnLayer drawn =
        TRY(draw_inner(renderer, canvas, layer, slot, whole ? std::optional(input) : std::nullopt, texel));
    if (stages.masks) drawn.picture = TRY(apply_layer_masks(renderer, drawn, *stages.masks));
    if (stages.adjustment) {
        drawn = TRY(place_on_canvas(renderer, canvas, drawn, layer.transform));
        // The coverage already lies on the canvas, so the transform is the identity here. Giving
        // the layer's transform again would move it twice.
        drawn = TRY(cut_by_mattes(renderer, canvas, drawn, {}, mattes));
        return adjust(renderer, canvas, layer, drawn, below, regions);
    }
    if (!stages.effects.empty())
        drawn = TRY(run_effect_stages(renderer, canvas, layer, drawn, below, regions));
    // Only a partial picture is tied to a region. It is set before projecting, since project()
    // passes it on.
    if (input != content) drawn.region = regions.seen;
    // Effects must come before this step, as they work on the flat picture and not on its
    // projection.
    if (stages.plane) drawn = TRY(project(renderer, canvas, layer, drawn));
    return cut_by_mattes(renderer, cut, drawn, layer.transform, mattes);
}

}  // namespace stage
