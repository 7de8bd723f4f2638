// Finds the layer at a point of the picture.
#include <cmath>

#include "base/message.h"
#include "stage-engine/scene/bounds.h"
#include "stage-engine/scene/build.h"
#include "stage-engine/scene/stages.h"
#include "stage_bridge/thread.h"

namespace app {

using namespace stage;

namespace {

// Uses the non-zero rule.
bool contains(const std::vector<Point>& outline, Point at) {
    int turns = 0;
    for (size_t i = 0; i < outline.size(); ++i) {
        const Point a = outline[i], b = outline[(i + 1) % outline.size()];
        // Skips edges that don't cross the horizontal line through the point, level ones included.
        // A corner exactly on that line counts as above it, so two edges that meet there aren't
        // both counted for one crossing.
        if ((a.y <= at.y) == (b.y <= at.y)) continue;
        const double side = cross(b - a, at - a);
        // Only edges with a larger x than the point count. For an edge from (10, 0) to (10, 10)
        // and the point (5, 5), the cross product is 50, which adds one turn.
        if (a.y <= at.y && side > 0) ++turns;
        if (a.y > at.y && side < 0) --turns;
    }
    return turns != 0;
}

bool is_pickable(const SceneLayer& layer) {
    // Written as a negation so that an opacity of NaN is refused too.
    if (!can_be_pointed_at(layer) || layer.pick->locked || !(layer.opacity > 0)) return false;
    const LayerPlane* plane = stages_of(*layer.content).plane.get();
    return !plane || plane->pickable;
}

Result<std::shared_ptr<const LayerPickInfo>, EngineError> find_layer_at(PreparedDocument& document,
                                                                        int64_t frame, Point at) {
    // The scale of 1 keeps the outlines in project pixels, the unit of the given point.
    Scene scene = TRY(build_frame_scene(document, frame, 1));
    const std::vector<SceneLayer> layers = TRY(order_layers_by_depth(std::move(scene.layers)));
    // Goes from the last layer to the first, because later ones are drawn on top. A null result is
    // a success that means nothing was hit.
    for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer) {
        if (is_pickable(*layer) && contains(TRY(compute_layer_bounds(*layer)).outline, at))
            return layer->pick;
    }
    return nullptr;
}

// Returns the moving bar, or the cell of the grid if the bar is elsewhere.
std::string pattern_at(const PlaybackInfo& pattern, double x, double y, int64_t frame) {
    // Repeats the shader's arithmetic, including the remainder. Frame 45 at 30 fps gives 0.75
    // turns, so in a width of 1920 the bar is centred on 1440 and covers 1416 up to 1464.
    const double turns = double(frame % 65536) * pattern.fps.den() / pattern.fps.num() * 0.5;
    const double center = (turns - std::floor(turns)) * pattern.width;
    if (x >= center - 24 && x < center + 24) return "bar";
    // The limits keep a quotient that rounds up at the right or bottom edge within the grid. In
    // 1920 x 1080, the point (1000, 500) gives cell-8-4.
    return fill("cell-{}-{}", std::min(int(x / (pattern.width * 0.0625)), 15),
                std::min(int(y / (pattern.height / 9.0)), 8));
}

}  // namespace

StageResult<PickResult> pick_layer(DrawingThreadState& state, double x, double y, int64_t frame) {
    stage_viewer_refresh(state);
    const PlaybackInfo source = state.source();
    PickResult result = {.frame = wrap_frame(frame, source.frame_count), .x = x, .y = y};
    const bool inside = x >= 0 && y >= 0 && x < source.width && y < source.height;
    if (state.config.source == ViewerSource::Pattern) {
        result.method = "pattern";
        if (inside) result.layer = pattern_at(source, x, y, result.frame);
        return result;
    }
    // Comes before the test for the point, so a document that can't be prepared is reported even
    // for a click outside the picture.
    PreparedDocument& document = *TRY(document_at_frame(state, result.frame));
    if (!inside) return result;
    const auto found = find_layer_at(document, result.frame, {x, y});
    if (!found) return fail(engine_error_record(found.error()));
    if (*found) result.layer = (*found)->layer, result.parents = (*found)->ancestors();
    return result;
}

}  // namespace app
