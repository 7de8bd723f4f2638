#include "stage-engine/render/stages.h"

#include "stage-engine/scene/space/plane.h"
#include "stage-engine/scene/stages.h"
#include "stage-gpu/passes/adjust.h"
#include "stage-gpu/passes/matte.h"

namespace stage {
namespace {

// The first inner slot is for the layer's own content, the others are for its mattes.
LayerSlot& inner_slot(LayerCache& inner, size_t index) {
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
        LayerSlot& slot = inner_slot(inner, rendered.size() + 1);
        if (!slot.inner) slot.inner = std::make_unique<LayerCache>();
        rendered.push_back(
            {TRY(render_layer_group(renderer, alone, {matte.layer}, *slot.inner)), matte.mode});
    }
    return rendered;
}

Result<DrawnLayer, EngineError> place_on_canvas(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                const DrawnLayer& drawn, const Affine& transform) {
    const LayerCanvas alone{.area = canvas.area};
    return DrawnLayer{TRY(place_texture_on_canvas(renderer, alone, drawn, transform)), canvas.area.x,
                      canvas.area.y, true};
}

Result<DrawnLayer, EngineError> cut_by_mattes(FrameRenderer& renderer, const LayerCanvas& canvas,
                                              DrawnLayer drawn, const Affine& transform,
                                              std::span<const TrackMatte> mattes) {
    if (mattes.empty() || !drawn.picture) return drawn;
    drawn = TRY(place_on_canvas(renderer, canvas, drawn, transform));
    drawn.picture = TRY(apply_track_mattes(renderer.compositor, drawn.picture, mattes));
    return drawn;
}

// Draws the layer's content. Masks, effects and planes need a picture of exactly one `part`, since they rely
// on its borders; masks and effects also need it in the working format.
Result<DrawnLayer, EngineError> draw_inner(FrameRenderer& renderer, const LayerCanvas& canvas,
                                           const SceneLayer& layer, LayerSlot& slot,
                                           const std::optional<PixelRect>& part) {
    const auto& staged = std::get<StagedContent>(layer.content->kind);
    SceneLayer inner{.content = staged.inner};
    LayerCanvas own{.area = part.value_or(whole_area(measure_layer_node(inner))), .depth = canvas.depth + 1};
    if (!part && !staged.stages.plane) {
        own.area = canvas.area;
        inner.transform = layer.transform;
    }
    const DrawnLayer drawn = TRY(draw_layer(renderer, own, inner, {}, slot));
    const bool fits =
        drawn.picture &&
        PixelRect{drawn.x, drawn.y, drawn.picture.width(), drawn.picture.height()} == own.area &&
        drawn.picture.representation() == renderer.compositor.working();
    if (!part || fits) return drawn;
    return DrawnLayer{TRY(place_texture_on_canvas(renderer, own, drawn, {})), own.area.x, own.area.y};
}

Result<DrawnLayer, EngineError> project(FrameRenderer& renderer, const LayerCanvas& canvas,
                                        const SceneLayer& layer, const DrawnLayer& drawn) {
    if (!drawn.picture) return drawn;
    const LayerPlane& plane = *stages_of(*layer.content).plane;
    const PixelRect picture{drawn.x, drawn.y, drawn.picture.width(), drawn.picture.height()};
    if (!plane.view && picture != whole_area(measure_layer_node(layer)))
        return invalid("크기가 바뀐 효과 결과를 투영하려면 원래 카메라와 평면 설정이 필요하다");
    const DrawnPlane seen = TRY(project_picture(plane, picture, layer.transform, canvas.area));
    if (seen.area.empty()) return DrawnLayer{};
    const Picture projected =
        TRY(render_projected_plane(renderer.compositor, seen.area.width, seen.area.height, seen.projection,
                                   drawn.picture, renderer.frame.final_quality));
    return DrawnLayer{projected, seen.area.x, seen.area.y, !plane.view};
}

// Returns the canvas below, changed where the layer covers it.
Result<DrawnLayer, EngineError> adjust(FrameRenderer& renderer, const LayerCanvas& canvas,
                                       const SceneLayer& layer, const DrawnLayer& coverage,
                                       const Picture& below, const EffectRegions& regions) {
    if (!below) return invalid("조정할 뒤 그림이 없다");
    const PixelRect& area = canvas.area;
    const DrawnLayer behind{below, area.x, area.y, true};
    DrawnLayer processed = TRY(run_effect_stages(renderer, canvas, layer, behind, below, regions));
    const Picture& picture = processed.picture;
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
    if (regions.input && !stages.adjustment && irect_intersection(*regions.input, content).empty())
        return DrawnLayer{.region = regions.seen};

    LayerCanvas cut = canvas;  // only if there are mattes
    if (!stages.mattes.empty() && !stages.adjustment) cut.area = touched_part(canvas.area, layer);
    const std::vector<TrackMatte> mattes = TRY(render_track_mattes(renderer, cut, stages.mattes, inner));
    LayerSlot& slot = inner_slot(inner, 0);
    if (stages.continuous) {
        if (!slot.inner) slot.inner = std::make_unique<LayerCache>();
        const DrawnLayer drawn =
            TRY(rasterise_continuously(renderer, canvas, *staged.inner, layer.transform, *slot.inner));
        return cut_by_mattes(renderer, cut, drawn, layer.transform, mattes);
    }

    const bool whole = stages.masks || (!stages.effects.empty() && !stages.adjustment) ||
                       (stages.plane && !stages.plane->view);
    const PixelRect input = input_of_effects(stages, regions, content);
    DrawnLayer drawn =
        TRY(draw_inner(renderer, canvas, layer, slot, whole ? std::optional(input) : std::nullopt));
    if (stages.masks) drawn.picture = TRY(apply_layer_masks(renderer, drawn.picture, *stages.masks));
    if (stages.adjustment) {
        drawn = TRY(place_on_canvas(renderer, canvas, drawn, layer.transform));
        drawn = TRY(cut_by_mattes(renderer, canvas, drawn, {}, mattes));
        return adjust(renderer, canvas, layer, drawn, below, regions);
    }
    if (!stages.effects.empty())
        drawn = TRY(run_effect_stages(renderer, canvas, layer, drawn, below, regions));
    if (input != content) drawn.region = regions.seen;
    if (stages.plane) drawn = TRY(project(renderer, canvas, layer, drawn));
    return cut_by_mattes(renderer, cut, drawn, layer.transform, mattes);
}

}  // namespace stage
