/*
 * Evaluates a layer's 3D transform at the scope's local time, projects the layer's content plane
 * onto the artboard, and returns that plane with its view and depth. Space reads single numbers
 * and groups them into vectors, which evaluate_transform_3d collects for stand_in_space. The node
 * is changed only after both projections have succeeded, so an error or a null result leaves it as
 * it was.
 */
#include "stage-engine/scene/space/space.h"

#include "stage-3d/projection.h"
#include "stage-anim/sample/checked.h"
#include "stage-engine/scene/space/plane.h"

namespace stage {

namespace {

struct Space {
    const Transform3D& transform;
    double time;

    // A channel wins over a fixed value, and a fixed value over the default. The name must be in
    // the camera's property list, because its definition is dereferenced right away, and the value
    // must be a double.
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

}  // namespace

Result<std::shared_ptr<const LayerPlane>, EngineError> stand_in_space(const LayerScope& scope,
                                                                      const Transform3D& transform,
                                                                      SceneLayer& node) {
    const FrameSize canvas = scope.moment.settings.artboard, size = measure_layer_node(node);
    const Point middle = {canvas.width / 2.0, canvas.height / 2.0};
    const Point anchor = node.pick ? node.pick->anchor : Point();
    Transform3DValues placement = TRY(evaluate_transform_3d({transform, scope.moment.local}));
    // Positions count from the middle of the canvas: on a 1920 by 1080 artboard, position (0, 0)
    // becomes (960, 540).
    placement.position = placement.position + Vec3{middle.x, middle.y, 0};
    // The anchor property is an offset from the node's own anchor, or from the origin if the node
    // has no pick.
    placement.anchor = placement.anchor + Vec3{anchor.x, anchor.y, 0};
    PlaneProjection projection =
        TRY(project_layer_plane({}, canvas, {0, 0, size.width, size.height}, placement));
    if (projection.points.empty()) return nullptr;

    const CameraProjection view = TRY(build_camera_projection(
        canvas.width, canvas.height, default_camera(canvas.width, canvas.height), placement));
    // In the projection, the layer's anchor is in the middle of the canvas.
    node.transform = node.transform * Affine::translate(anchor - middle);
    return std::make_shared<const LayerPlane>(
        LayerPlane{.projection = std::move(projection),
                   .view = PlaneView{.camera = {}, .placement = placement, .canvas = canvas},
                   .depth = view.to_camera(placement.anchor).z});
}

}  // namespace stage
