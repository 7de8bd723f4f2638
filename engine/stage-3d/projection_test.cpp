/*
 * Checks the projection from layer to screen by sending single points through it and comparing
 * them with positions found by hand. Bad cameras and transforms are compared by error text, where
 * an empty string means success. The polygon and collinearity helpers are tested on their own,
 * including values that lie exactly on a limit.
 */
#include "stage-3d/projection.h"

#include <gtest/gtest.h>

#include <cmath>

namespace stage {
namespace {

// The default zoom is 360 * 50 / 36 = 500.
constexpr uint32_t width = 360, height = 200;

std::string fault(const CameraSpec& camera, const Transform3DValues& transform = {}, uint32_t w = width) {
    const auto made = build_camera_projection(w, height, camera, transform);
    return made ? "" : fmt_three_d_error(made.error());
}

// Starts from a valid default camera, so a failure can only come from what the callback changed.
template <class Change>
CameraSpec changed(const Change& change) {
    CameraSpec camera = default_camera(width, height);
    change(camera);
    return camera;
}

TEST(CameraProjection, DefaultCameraShowsALayerAsItIs) {
    const CameraProjection made =
        build_camera_projection(width, height, default_camera(width, height), {}).value();
    EXPECT_TRUE(made.flat);
    EXPECT_EQ(made.flat_offset, Vec3());
    // The camera sits at (180, 100, -500). At depth 500 the scale is 1, so adding the centre back
    // restores the point.
    EXPECT_EQ(made.to_camera({10, 20, 0}), (Vec3{10 - 180, 20 - 100, 500}));
    EXPECT_EQ(made.to_screen(made.to_camera({10, 20, 0})), (Point{10, 20}));
}

TEST(CameraProjection, TurnsLayersAndCameras) {
    const CameraSpec camera = default_camera(width, height);
    Transform3DValues turned;
    // y points down, so a positive turn about z takes the x axis to the bottom of the screen.
    turned.rotation = {0, 0, 90};
    const CameraProjection layer = build_camera_projection(width, height, camera, turned).value();
    const Point at = layer.to_screen(layer.to_camera({1, 0, 0}));
    EXPECT_NEAR(at.x, 0, 1e-9);
    EXPECT_NEAR(at.y, 1, 1e-9);

    // When a camera is turned, the world seems to turn the other way.
    const CameraSpec lying = changed([](CameraSpec& c) {
        c.type = CameraType::OneNode;
        c.position = {};
        c.orientation = {0, 0, 90};
    });
    const Vec3 seen = build_camera_projection(width, height, lying, {}).value().to_camera({1, 0, 0});
    EXPECT_NEAR(seen.x, 0, 1e-12);
    EXPECT_NEAR(seen.y, -1, 1e-12);

    // A layer's rotation uses axes that its orientation has turned: first about x, then about the turned y.
    Transform3DValues both;
    // The turn about y takes (1, 0, 0) to (0, 0, -1), and the orientation then takes that to (0,
    // 1, 0). In the opposite order y would stay 0.
    both.orientation = {90, 0, 0};
    both.rotation = {0, 90, 0};
    const CameraSpec straight = changed([](CameraSpec& c) { c.type = CameraType::OneNode, c.position = {}; });
    const Vec3 moved = build_camera_projection(width, height, straight, both).value().to_camera({1, 0, 0});
    EXPECT_NEAR(moved.y, 1, 1e-12);

    // If it looks straight down, "right" is still the x axis.
    const CameraSpec above = changed([](CameraSpec& c) {
        // The point is 10 to the right of the camera and 300 below it, which becomes the depth.
        c.position = {180, -300, 0}, c.target = {180, 100, 0};
    });
    const Vec3 below = build_camera_projection(width, height, above, {}).value().to_camera({190, 0, 0});
    EXPECT_NEAR(below.x, 10, 1e-9);
    EXPECT_NEAR(below.z, 300, 1e-9);
}

TEST(CameraProjection, OnlyParallelLayersAreFlat) {
    const CameraSpec camera = default_camera(width, height);
    Transform3DValues scaled, tilted;
    // Scaling x and y leaves the depth row of the matrix alone, whereas a tilt about x makes depth
    // depend on y.
    scaled.scale = {2, 2, 1};
    tilted.rotation = {10, 0, 0};
    EXPECT_TRUE(build_camera_projection(width, height, camera, scaled)->flat);
    EXPECT_FALSE(build_camera_projection(width, height, camera, tilted)->flat);
}

TEST(CameraProjection, RefusesWhatCannotBeSeen) {
    constexpr std::string_view finite = "카메라나 변형 값이 유한하지 않다",
                               lens = "줌, 잘림 거리 또는 피사계 심도 범위가 잘못됐다",
                               look = "카메라 시선 방향을 정할 수 없다";
    const auto one_node = [](CameraSpec& c) { c.type = CameraType::OneNode; };
    // The limits 1e-6 and 1e12 themselves are allowed. A target that is NaN or equal to the
    // position matters only to a two-node camera.
    const struct {
        CameraSpec camera;
        std::string_view message;
    } cases[] = {
        {changed([](CameraSpec& c) { c.near = c.far; }), lens},
        {changed([](CameraSpec& c) { c.near = 1e-6, c.far = 1e12; }), ""},
        {changed([](CameraSpec& c) { c.aperture = c.blur = 0; }), ""},
        {changed([](CameraSpec& c) { c.focus_distance = 0; }), lens},
        {changed([](CameraSpec& c) { c.zoom = NAN; }), lens},
        {changed([](CameraSpec& c) { c.target = c.position; }), look},
        {changed([&](CameraSpec& c) { one_node(c), c.target = c.position; }), ""},
        {changed([](CameraSpec& c) { c.target.x = NAN; }), finite},
        {changed([&](CameraSpec& c) { one_node(c), c.target.x = NAN; }), ""},
    };
    for (const auto& c : cases) EXPECT_EQ(fault(c.camera), c.message);

    Transform3DValues transform;
    EXPECT_EQ(fault(default_camera(width, height), transform, 0), "화면 크기가 0이다");
    // Each value is finite and passes the first check, but their product is infinite and is caught
    // in the offset.
    transform.anchor.x = 1e308;
    transform.scale.x = 1e308;
    EXPECT_EQ(fault(default_camera(width, height), transform), "변형 계산 범위를 넘었다");
}

TEST(ClipPolygon, CutsAtADepth) {
    // Depth rises from 1 at y = 0 to 3 at y = 10, so a cut at depth 2 falls at y = 5.
    const Vec3 square[] = {{0, 0, 1}, {10, 0, 1}, {10, 10, 3}, {0, 10, 3}};
    using Polygon = std::vector<Vec3>;
    const Polygon all(std::begin(square), std::end(square));
    EXPECT_EQ(clip_polygon_at_depth(square, true, 0.5), all);
    EXPECT_EQ(clip_polygon_at_depth(square, true, 1), all);
    EXPECT_EQ(clip_polygon_at_depth(square, true, 4), Polygon());
    // The output begins with the crossing on the closing edge, from the last corner to the first,
    // so the order of the corners is part of what is checked.
    EXPECT_EQ(clip_polygon_at_depth(square, true, 2),
              (Polygon{{0, 5, 2}, {10, 5, 2}, {10, 10, 3}, {0, 10, 3}}));
    EXPECT_EQ(clip_polygon_at_depth(square, false, 2),
              (Polygon{{0, 5, 2}, {0, 0, 1}, {10, 0, 1}, {10, 5, 2}}));
    EXPECT_EQ(clip_polygon_at_depth({}, true, 0), Polygon());
}

TEST(CheckPointsCollinear, AllowsForRounding) {
    const Point line[] = {{1, 1}, {2, 2}, {-7, -7}};
    EXPECT_TRUE(are_points_collinear(line, {3, 3}, {0, 0}, 0));
    const Point off[] = {{1, 1}, {2, 2 + 0x1p-45}};
    // The second point is off by 2^-45. A scale of 4 allows 4 * 2^-47, exactly that much, while a
    // scale of 1 allows only a quarter of it.
    EXPECT_TRUE(are_points_collinear(off, {1, 1}, {0, 0}, 4));
    EXPECT_FALSE(are_points_collinear(off, {1, 1}, {0, 0}, 1));
    EXPECT_TRUE(are_points_collinear({}, {1, 0}, {0, 0}, 0));
}

}  // namespace
}  // namespace stage
