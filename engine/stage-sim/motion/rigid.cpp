/*
 * Turns a tree of parts into a RigidWorldConfig. build_rigid_world walks the enabled children
 * twice: first it collects the ids of the bodies, then it reads bodies and joints in the order
 * they stand. Joints keep indexes into the list of bodies instead of ids, so both passes must pick
 * the same children. The first failed read or unexpected kind ends the build with an error, and no
 * partial world is returned.
 */
#include "stage-sim/motion/rigid.h"

#include <algorithm>

#include "stage-core/part/read_props.h"

namespace stage {
namespace {

// Sets the body's form from the name of its shape and the number of corners.
Result<void, SimError> read_shape(const PartNode& part, size_t corners, RigidBody& body) {
    std::string_view shape = TRY(part_prop_text(part, "shape"));
    // Boxes and circles have no use for corners, so these are an error instead of being dropped
    // silently. A polygon with fewer than three gets past this line and ends in the last branch,
    // like an unknown shape.
    if (corners > 0 && shape != "polygon") return sim_fail("다각형만 정점을 받는다");
    if (shape == "box") {
        body.box = true;
        // A width of 40 is kept as 20; the radius of a circle is taken as it is.
        body.size_a = TRY(part_prop_number(part, "width")) / 2;
        body.size_b = TRY(part_prop_number(part, "height")) / 2;
    } else if (shape == "circle") {
        body.size_a = TRY(part_prop_number(part, "radius"));
    } else if (shape == "polygon" && corners >= 3) {
        body.size_a = 1;
    } else {
        return sim_fail("강체 모양 오류");
    }
    return {};
}

Result<void, SimError> add_body(RigidWorldConfig& world, const PartNode& part) {
    std::vector<Point> corners = TRY(read_polygon_corners(part));
    RigidBody body;
    TRY(read_shape(part, corners.size(), body));
    TRY(read_part_props(part, {{"x", &body.position.x},
                               {"y", &body.position.y},
                               {"vx", &body.velocity.x},
                               {"vy", &body.velocity.y},
                               {"angle", &body.angle},
                               {"spin", &body.spin},
                               {"mass", &body.mass},
                               {"bounce", &body.bounce},
                               {"friction", &body.friction}}));
    // The three lists grow together, so one index finds a body, its corners and its layer. A box
    // or circle adds an empty list of corners to keep them aligned.
    world.bodies.push_back(body);
    world.corners.push_back(std::move(corners));
    world.body_layers.emplace_back(TRY(part_prop_text(part, "layer")));
    return {};
}

using BodyIds = std::vector<std::string_view>;

// `end` is the property that holds the id. If two bodies share an id, the joint gets the first.
Result<size_t, SimError> find_body(const PartNode& joint, std::string_view end, const BodyIds& ids) {
    auto found = std::ranges::find(ids, TRY(part_prop_text(joint, end)));
    if (found == ids.end()) return sim_fail("조인트 강체 ID를 찾지 못했다");
    return size_t(found - ids.begin());
}

Result<RigidJoint, SimError> read_joint(const PartNode& part, const BodyIds& ids) {
    constexpr std::string_view kinds[] = {"pin", "distance", "spring"};  // in the order of RigidJoint::Kind
    auto kind = std::ranges::find(kinds, TRY(part_prop_text(part, "type")));
    if (kind == std::end(kinds)) return sim_fail("지원하지 않는 조인트");

    RigidJoint joint;
    // "distance" stands at position 1 and becomes Kind::Distance, so a new kind needs the same
    // place in both lists.
    joint.kind = RigidJoint::Kind(kind - kinds);
    if (joint.kind != RigidJoint::Kind::Pin) joint.length = TRY(part_prop_number(part, "length"));
    if (joint.kind == RigidJoint::Kind::Spring) {
        joint.stiffness = TRY(part_prop_number(part, "stiffness"));
        joint.damping = TRY(part_prop_number(part, "damping"));
    }
    // The names "a" and "b" are each read twice, as text for the body's id and as a vector for the
    // anchor.
    joint.body_a = TRY(find_body(part, "a", ids));
    joint.body_b = TRY(find_body(part, "b", ids));
    joint.anchor_a = TRY(read_vec2_prop(part, "a"));
    joint.anchor_b = TRY(read_vec2_prop(part, "b"));
    return joint;
}

}  // namespace

Result<std::vector<Point>, SimError> read_polygon_corners(const PartNode& body) {
    std::vector<Point> corners;
    for (const PartNode& corner : body.children) {
        // This comes before the check of the kind, so a disabled child of another kind is no
        // error.
        if (!corner.enabled) continue;
        if (corner.kind != "sim_corner") return sim_fail("강체에는 다각형 정점만 넣는다");
        Point& at = corners.emplace_back();
        TRY(read_part_props(corner, {{"x", &at.x}, {"y", &at.y}}));
    }
    return corners;
}

Result<RigidWorldConfig, SimError> build_rigid_world(const PartNode& part) {
    // A joint may refer to a body that comes after it.
    BodyIds ids;
    for (const PartNode& child : part.children) {
        // The same test as in the second pass. With the children body, joint, disabled body, body,
        // the last one gets index 1 both here and in world.bodies.
        if (child.enabled && child.kind == "sim_body") ids.push_back(child.id);
    }
    RigidWorldConfig world;
    world.gravity = TRY(read_vec2_prop(part, "gravity"));
    for (const PartNode& child : part.children) {
        if (!child.enabled) continue;
        if (child.kind == "sim_body") {
            TRY(add_body(world, child));
        } else if (child.kind == "sim_joint") {
            world.joints.push_back(TRY(read_joint(child, ids)));
        } else {
            return sim_fail("강체 세계에는 강체만 넣을 수 있다");
        }
    }
    return world;
}

}  // namespace stage
