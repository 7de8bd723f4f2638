/*
 * Chooses the source time of a layer and builds its content there, mixing two neighbouring
 * pictures if frame blending is on. The first picture is built, then the interval in which it
 * shows gives the time and weight of the second. If the second looks different, both are added
 * into one group that takes the place of the first one's content. Wherever blending isn't possible
 * or would change nothing, the first picture is returned as it is.
 */
#include "stage-engine/scene/frame_blend.h"

#include <algorithm>

#include "stage-engine/scene/bounds.h"
#include "stage-engine/scene/compare.h"

namespace stage {

namespace {

// Stills and layers that never change have no frames to blend.
bool has_frames(const CheckedLayer& layer) {
    const LayerType type = layer_type(layer.layer->kind);
    if (type == LayerType::Artboard || type == LayerType::Media) return true;
    const auto shapes = layer.parts.find(PartList::Shapes);
    return layer.has_channels() ||
           (shapes != layer.parts.end() && std::ranges::any_of(shapes->second.trees, part_tree_varies));
}

// Videos have frames of their own; everything else has those of the project.
Result<std::optional<LayerPicture>, EngineError> blend_at(const LayerScope& scope, const CheckedLayer& layer,
                                                          double source_time) {
    const FpsParts fps = scope.moment.settings.fps;
    const int64_t frame = frame_at(fps, source_time);
    // At 25 frames per second, a source time of 0.05 is in frame 1, which shows from 0.04 to 0.08.
    TimeRange shown = {time_of_frame(fps, frame), time_of_frame(fps, frame + 1)};
    const bool is_media = layer_type(layer.layer->kind) == LayerType::Media;
    std::optional<LayerPicture> first =
        TRY(build_layer_content(scope, layer, is_media ? source_time : shown.start));
    // A medium that reports no interval has no next picture to blend with.
    if (!first || (is_media && !first->shown)) return first;
    const std::optional<BlendPoint> blend =
        TRY(frame_blend_interval(*layer.time, source_time, first->shown.value_or(shown)));
    if (!blend) return first;
    std::optional<LayerPicture> second = TRY(build_layer_content(scope, layer, blend->time));
    // Equal pictures are not blended, so the first keeps its content object instead of getting a
    // new group.
    const bool differs = second && !(second->placed == first->placed &&
                                     second->content.placement == first->content.placement &&
                                     compare_contents(second->content.content, first->content.content));
    if (!differs) return first;
    return TRY(blend_frame_samples(*std::move(first), *std::move(second), blend->weight,
                                   scope.moment.settings.artboard));
}

}  // namespace

Result<std::optional<BlendPoint>, EngineError> frame_blend_interval(const LayerTimeMapping& mapping,
                                                                    double source_time,
                                                                    const TimeRange& shown) {
    // At the very start of the interval the weight would be 0, so a single picture is enough.
    if (!mapping.frame_blending || source_time <= shown.start || source_time >= shown.end)
        return std::nullopt;
    if (!std::isfinite(shown.start) || !std::isfinite(shown.end)) return invalid("표시 구간이 잘못됐다");
    // In a loop, the last picture is followed by the first.
    const double next = mapping.loop ? std::min(shown.end, mapping.loop->end) : shown.end;
    // The loop's end also shortens the interval for the weight. If a picture shows from 2.0 to 2.1
    // and the loop ends at 2.05, a source time of 2.025 gives 0.5 and not 0.25.
    return BlendPoint{mapping.loop ? wrap_into_loop(mapping.loop->start, mapping.loop->end, next) : next,
                      float((source_time - shown.start) / (next - shown.start))};
}

Result<LayerPicture, EngineError> blend_frame_samples(LayerPicture first, LayerPicture second, float weight,
                                                      FrameSize canvas) {
    // Both are drawn in the space of the first one, so that masks and effects apply as they would to a single
    // picture.
    const bool same_place = first.placed.transform == second.placed.transform;
    // A transform without an inverse can't take the second picture into the space of the first.
    if (!same_place && first.placed.transform.determinant() == 0) return first;
    const Affine across = same_place ? Affine() : inverse(first.placed.transform) * second.placed.transform;
    // An equal opacity is taken out and applied to the mix. Otherwise each picture carries its
    // own: with opacities 1 and 0.5 and a weight of 0.25, the shares are 0.75 and 0.125. An
    // opacity of 0 for both is handled below to avoid dividing 0 by 0.
    const float common = first.placed.opacity == second.placed.opacity ? first.placed.opacity : 1;
    const auto part = [&](const LayerPicture& picture, float share) {
        return SceneLayer{.transform = picture.content.placement,
                          .content = picture.content.content,
                          .opacity = common == 0 ? 0 : picture.placed.opacity / common * share};
    };
    std::vector<SceneLayer> both = {part(first, 1 - weight), part(second, weight)};
    both[1].transform = across * both[1].transform;
    // The shares add up to 1, so a pixel that is opaque in both stays opaque: 0.5 + 0.5 = 1.
    // Drawing one over the other normally would give 0.75.
    both[1].blend = BlendMode::Add;
    const SceneLayer mixed = TRY(group_layers(canvas, std::move(both)));
    first.content = {mixed.content, mixed.transform};
    first.placed.opacity = common;
    return first;
}

Result<std::optional<LayerPicture>, EngineError> build_blended_content(const LayerScope& scope,
                                                                       const CheckedLayer& layer) {
    if (!layer.time) return build_layer_content(scope, layer, std::nullopt);
    const double source_time =
        TRY(compute_shown_source_time(*layer.time, layer.layer->range.start, scope.moment.local));
    if (layer.time->frame_blending && has_frames(layer)) return blend_at(scope, layer, source_time);
    return build_layer_content(scope, layer, source_time);
}

}  // namespace stage
