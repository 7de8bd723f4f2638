// Draws vectors and artboards at the canvas's resolution, whatever the layer's scale.
#include "base/match.h"
#include "stage-engine/render/stages.h"
#include "stage-engine/render/vector.h"
#include "stage-engine/scene/stages.h"
#include "stage-gpu/passes/matte.h"

namespace stage {
namespace {

// Moves a layer of the artboard to the canvas that shows the artboard.
Result<SceneLayer, EngineError> expand_child(SceneLayer child, const Affine& transform) {
    // The child's own transform applies first, then that of the artboard, which takes it straight
    // to the canvas.
    child.transform = transform * child.transform;
    // Marking the child as continuous passes the treatment on: a group inside the artboard is
    // expanded in turn, and vectors are drawn at the canvas's resolution.
    if (is_vector_or_group(*child.content)) {
        Stages continuous;
        continuous.continuous = true;
        return attach_layer_stages(std::move(child), std::move(continuous));
    }
    const Stages& stages = stages_of(*child.content);
    // These stages work on the canvas that the child belongs to. After expansion that would be the
    // outer canvas instead of the artboard, so they are refused.
    if (reads_backdrop(stages) || !stages.mattes.empty() || stages.plane)
        return invalid(refusal::expanded_with_canvas);
    return child;
}

Result<DrawnLayer, EngineError> expand_group(FrameRenderer& renderer, const LayerCanvas& canvas,
                                             const GroupContent& group, const Affine& transform,
                                             LayerCache& inner) {
    std::vector<SceneLayer> children;
    // Each child is copied, as the group's content is shared and its transforms must stay as they
    // are.
    for (const SceneLayer& child : group.layers) children.push_back(TRY(expand_child(child, transform)));
    const LayerCanvas own{.area = canvas.area, .depth = canvas.depth + 1};
    const Picture drawn = TRY(render_layer_group(renderer, own, std::move(children), inner));

    // The artboard is cut off at its borders, wherever they are.
    const double w = group.width, h = group.height;
    // An opaque rectangle of the artboard's size goes through the same transform as the children,
    // so a rotated artboard is cut along its rotated edges. Its alpha then serves as a matte for
    // the whole group.
    Path border;
    border.move_to({0, 0});
    for (const Point corner : {Point{w, 0}, {w, h}, {0, h}}) border.line_to(corner);
    border.close();
    const DrawList items{FillItem{std::move(border), {}, {1, 1, 1, 1}}};
    const DrawnLayer inside = TRY(render_vector_layer(renderer, canvas, transform, items));
    // The matte must cover the same area as the drawn group, so the rectangle is first placed on a
    // canvas of that size.
    const TrackMatte matte{TRY(place_texture_on_canvas(renderer, own, inside, {})), MatteMode::Alpha};
    // The transform is already part of the drawing, so the result lies at the corner of the
    // canvas's area.
    return DrawnLayer{TRY(apply_track_mattes(renderer.compositor, drawn, {&matte, 1})), canvas.area.x,
                      canvas.area.y, true};
}

}  // namespace

// Vectors are drawn directly through the transform, and compositions are first evaluated to a draw
// list and then treated alike. Groups are drawn child by child, and only they use `inner`. Any
// other content is an error.
Result<DrawnLayer, EngineError> rasterise_continuously(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                       const LayerContent& content, const Affine& transform,
                                                       LayerCache& inner) {
    using Drawn = Result<DrawnLayer, EngineError>;
    const auto draw = [&](const DrawList& items) {
        return render_vector_layer(renderer, canvas, transform, items);
    };
    return match(
        content.kind, [&](const VectorContent& c) { return draw(c.items); },
        [&](const CompositionContent& c) -> Drawn {
            return draw(TRY(evaluate_vector_content(renderer, *c.composition, canvas.depth)));
        },
        [&](const GroupContent& c) { return expand_group(renderer, canvas, c, transform, inner); },
        [](const auto&) -> Drawn { return invalid("연속 래스터화할 벡터나 그림판이 없다"); });
}

}  // namespace stage
