/*
 * Stands a flat layer in space before the default camera. stand_in_space evaluates the layer's 3D
 * transform at the artboard's own time, projects the node's rectangle and records the result as a
 * LayerPlane. It also changes the node's transform to fit the projection, and the visible area is
 * computed from that changed transform, so the order of these steps matters.
 */
#include "stage-engine/scene/space.h"

#include "stage-3d/projection.h"
#include "stage-anim/sample/checked.h"
#include "stage-engine/scene/plane.h"

namespace stage {

namespace {

// Keeps only a reference to the transform, which must outlive it.
struct Space {
    const Transform3D& transform;
    double time;

    // An animated channel wins over a fixed value, and that wins over the default. The name must
    // be in the camera prop list, as the definition is used without a check.
    Result<double, EngineError> number(std::string_view name) const {
        const PropDef& def = *find_prop_def_in_list(build_camera_prop_defs(), name);
        std::optional<PropValue> value;
        if (const Channel* channel = transform.channels.get(name))
            value = TRY(eval_channel_at(channel->keys, def, time));
        const PropValue* fixed = transform.props.get(name);
        return std::get<double>(value ? *value : fixed ? *fixed : def.default_value);
    }
    Result<Vec3, EngineError> vector(const std::string& name) const {
        return Vec3{TRY(number(name + ".x")), TRY(number(name + ".y")), TRY(number(name + ".z"))};
    }
};

Result<Transform3DValues, EngineError> evaluate_transform_3d(const Space& space) {
    return Transform3DValues{.position = TRY(space.vector("position")),
                             .anchor = TRY(space.vector("anchor")),
                             .scale = TRY(space.vector("scale")),
                             .orientation = TRY(space.vector("orientation")),
                             .rotation = TRY(space.vector("rotation"))};
}

// The part of the projection that can reach the frame. Inside a group nobody knows yet where that lies. At
// most one canvas more on each side, so that no picture grows without bounds.
Box seen_area(const LayerScope& scope, const CheckedLayer* surface, FrameSize canvas, const Affine& placed) {
    const double w = canvas.width, h = canvas.height;
    // For a canvas of 1920 × 1080 this reaches from (-1920, -1080) to (3840, 2160).
    const Box most = {{-w, -h}, {2 * w, 2 * h}};
    if (surface) return most;
    const Project& project = scope.document.project();
    const double right = std::max(w, double(project.width)), bottom = std::max(h, double(project.height));
    // Takes the frame's corners back into the coordinates of the projection. All four are needed,
    // since a rotated frame has its extremes at different corners.
    const Affine back = inverse(placed);
    Box seen;
    for (const Point& corner : {Point{0, 0}, Point{right, 0}, Point{right, bottom}, Point{0, bottom}})
        seen.add(back * corner);
    return {{std::max(seen.min.x - 1, most.min.x), std::max(seen.min.y - 1, most.min.y)},
            {std::min(seen.max.x + 1, most.max.x), std::min(seen.max.y + 1, most.max.y)}};
}

}  // namespace

Result<std::shared_ptr<const LayerPlane>, EngineError> stand_in_space(const LayerScope& scope,
                                                                      const Transform3D& transform,
                                                                      const CheckedLayer* surface,
                                                                      SceneLayer& node) {
    const FrameSize canvas = scope.moment.settings.artboard, size = measure_layer_node(node);
    const Point middle = {canvas.width / 2.0, canvas.height / 2.0};
    const Point anchor = node.pick ? node.pick->anchor : Point();
    LayerPlane plane = {.projection = {},
                        .camera = {},
                        .placement = TRY(evaluate_transform_3d({transform, scope.moment.local})),
                        .canvas = canvas,
                        .seen_min = {},
                        .seen_max = {}};
    // Position 0 thus means the middle of the canvas, (960, 540) on 1920 × 1080, and anchor 0
    // means the node's own anchor.
    plane.placement.position = plane.placement.position + Vec3{middle.x, middle.y, 0};
    plane.placement.anchor = plane.placement.anchor + Vec3{anchor.x, anchor.y, 0};
    plane.projection =
        TRY(project_layer_plane(plane.camera, canvas, {0, 0, size.width, size.height}, plane.placement));
    // Nothing is visible. The node's transform hasn't been touched yet at this point.
    if (plane.projection.points.empty()) return nullptr;

    const CameraProjection view = TRY(build_camera_projection(
        canvas.width, canvas.height, default_camera(canvas.width, canvas.height), plane.placement));
    // The depth of the anchor as seen from the camera, not its z in the scene.
    plane.depth = view.to_camera(plane.placement.anchor).z;
    // The projection has the layer's anchor in the middle of the canvas.
    node.transform = node.transform * Affine::translate(anchor - middle);
    // Must follow the change above, because it inverts the final transform. With the anchor at
    // (100, 50) and the middle at (960, 540), that change first takes (960, 540) to (100, 50) and
    // then applies the transform the node had before.
    const Box seen = seen_area(scope, surface, canvas, node.transform);
    plane.seen_min = seen.min, plane.seen_max = seen.max;
    return std::make_shared<const LayerPlane>(std::move(plane));
}

}  // namespace stage
