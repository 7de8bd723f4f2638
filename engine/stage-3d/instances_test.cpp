/*
 * Checks how clouds, particles and lines in a scene become integer records for the renderer, and
 * how those records are then sorted into screen tiles and by depth. Most tests build a small scene
 * around the default camera, run it through the listing functions and compare the fixed-point
 * output with numbers worked out by hand. Others feed in a single bad value and compare the error
 * text. The later tests call segment clipping, tile lists and depth sorting directly, without a
 * scene.
 */
#include "stage-3d/instances.h"

#include <gtest/gtest.h>

#include <cmath>

#include "base/parallel.h"
#include "stage-3d/tiles.h"

namespace stage {
namespace {

constexpr uint32_t width = 720, height = 400;  // the default camera's zoom is 1000

CloudScene scene_of(std::vector<CloudScenePoint> points, std::vector<CloudSceneSegment> segments = {}) {
    CloudScene scene;
    scene.width = width;
    scene.height = height;
    scene.points.assign(points.begin(), points.end());
    scene.segments.assign(segments.begin(), segments.end());
    return scene;
}

// An accepted scene gives an empty string, so one comparison covers both success and a certain
// failure.
std::string fault(const CloudScene& scene, const CloudLimits& limits = {}) {
    const auto list = list_cloud_instances(scene, limits);
    return list ? "" : fmt_three_d_error(list.error());
}

// The size check does not stop the test, so an empty list yields a zeroed record instead of an
// index past its end.
Instance only(const CloudScene& scene) {
    const CloudDrawList list = list_cloud_instances(scene, {}).value();
    EXPECT_EQ(list.instances.size(), 1);
    return list.instances.empty() ? Instance{} : list.instances[0];
}

size_t drawn(const CloudScene& scene) {
    return list_cloud_instances(scene, {}).value().instances.size();
}

constexpr Rgba white = {1, 1, 1, 1};

TEST(CloudInstances, PointsKeepTheirSizeAtTheZoom) {
    // At z = 0 the depth equals the zoom, so the scale is 1. The size is a diameter: 10 pixels
    // give a radius of 5, which is 80 sixteenths.
    const Instance point = only(scene_of({{white, {100, 50, 0}, 10, 1}}));
    EXPECT_EQ(std::pair(point.a[0], point.a[1]), std::pair(1600, 800));
    EXPECT_EQ(std::pair(point.b[0], point.b[1]), std::pair(1600, 800));
    EXPECT_EQ(point.radius, 80);
    EXPECT_EQ(point.kind, SoftPointKind);
    for (uint32_t c : point.color) EXPECT_EQ(c, 65536);

    // At twice the distance it has half the size. Falloff then halves the light but not the coverage.
    CloudScene far = scene_of({{{1, 1, 1, 0.5f}, {360, 200, 1000}, 10, 3}});
    far.settings.falloff = 1;
    far.settings.edge = PointEdge::Glow;
    const Instance point_far = only(far);
    EXPECT_EQ(point_far.radius, 40);
    EXPECT_EQ(point_far.kind, GlowPointKind);
    // Premultiplied red is 0.5, times the brightness 3, times the falloff 0.5: 0.75, or 49152 of
    // 65536. Alpha stays at 0.5, so colour may exceed coverage.
    EXPECT_EQ(point_far.color[0], 3 * 16384);
    EXPECT_EQ(point_far.color[3], 32768);
}

TEST(CloudInstances, TinyAndBlurredPointsSpreadTheirLight) {
    // The true radius is 0.375 pixels, or 6 sixteenths, but 12 are drawn. Twice the radius covers
    // four times the area, so the light drops to a quarter.
    const Instance tiny = only(scene_of({{white, {100, 50, 0}, 0.75, 1}}));
    EXPECT_EQ(tiny.radius, 12);
    EXPECT_EQ(tiny.color[3], 16384);  // half the radius

    CloudScene blurred = scene_of({{white, {360, 200, 1000}, 20, 1}});
    CameraSpec camera = default_camera(width, height);
    camera.aperture = 20;
    blurred.settings.camera = camera;
    const Instance wide = only(blurred);
    // At depth 2000 the radius of 10 shrinks to 5, and the blur adds 5 more. The radius has
    // doubled, so alpha falls to a quarter, as for the tiny point.
    EXPECT_EQ(wide.radius, (5 + 5) * 16);
    EXPECT_EQ(wide.color[3], 16384);
}

TEST(CloudInstances, LinesAreCutAtTheCameraAndTheScreen) {
    CloudScene scene = scene_of({}, {{white, {100, 50, 0}, {130, 90, 0}, 4}});
    const Instance line = only(scene);
    EXPECT_EQ(std::pair(line.b[0], line.b[1]), std::pair(2080, 1440));
    // The line runs 30 across and 40 down, so its length is 50. 0.6 * 65536 = 39321.6 and 0.8 *
    // 65536 = 52428.8 are rounded to the nearest integer.
    EXPECT_EQ(std::pair(line.dir[0], line.dir[1]), std::pair(39322, 52429));  // 0.6, 0.8
    EXPECT_EQ(line.radius, 32);
    EXPECT_EQ(line.kind, LineKind);

    // Beyond the border of the screen, 3 pixels remain as a margin.
    EXPECT_EQ(only(scene_of({}, {{white, {-500, 50, 0}, {100, 50, 0}, 4}})).a[0], -3 * 16);

    // The far end has half the width.
    scene = scene_of({}, {{white, {360, 200, 0}, {460, 200, 1000}, 4}});
    scene.settings.width_mode = LineWidthMode::Perspective;
    const Instance tapered = only(scene);
    EXPECT_EQ(tapered.radius, 32);
    // The far end is at depth 2000, where the radius of 2 pixels becomes 1, or 16 sixteenths. The
    // kind stores that plus 2, which keeps it clear of the point kinds.
    EXPECT_EQ(tapered.kind, 16 + 2);
    EXPECT_EQ(tapered.b[0], 410 * 16);

    // A line without length has no direction to normalize. It must still give one record, with a
    // zero direction.
    const CloudSceneSegment dot = {white, {100, 50, 0}, {100, 50, 0}, 4};
    EXPECT_EQ(only(scene_of({}, {dot})).dir[0], 0);
}

TEST(CloudInstances, WhatIsOutOfSightIsSkipped) {
    const double zoom = 1000, near = 0.01;
    // The second point lies at half the near distance. The last one is at depth 1, where its
    // radius would be 2500 pixels, beyond the limit of 1023. It must be skipped without an error,
    // because it is not on the screen.
    const struct {
        Vec3 at;
        double size;
        size_t count;
    } points[] = {
        {{100, 50, 0}, 0, 0},    {{360, 200, -zoom + near / 2}, 1e-9, 0},
        {{-5, 50, 0}, 10, 1},  // touches the border
        {{-5.1, 50, 0}, 10, 0},  {{100, 50, -zoom - 10}, 10, 0},
        {{1e5, 50, -999}, 5, 0},  // huge but out of sight
    };
    for (const auto& c : points) EXPECT_EQ(drawn(scene_of({{white, c.at, c.size, 1}})), c.count) << c.at.x;

    const Vec3 here = {360, 200, 0}, behind = {360, 200, -2 * zoom};
    // A line that starts behind the camera is cut and its front part stays, whereas one with both
    // ends behind disappears.
    EXPECT_EQ(drawn(scene_of({}, {{white, behind, here, 1}})), 1);
    EXPECT_EQ(drawn(scene_of({}, {{white, behind, behind, 1}})), 0);
    EXPECT_EQ(drawn(scene_of({}, {{white, {-50, -10, 0}, {900, -10, 0}, 1}})), 0);
}

TEST(CloudInstances, EachLimitHasItsMessage) {
    const CloudScenePoint good = {white, {100, 50, 0}, 10, 1};
    const CloudSceneSegment line = {white, {100, 50, 0}, {130, 90, 0}, 4};
    // The changed record comes second, after a good one, so a check that looked only at the first
    // record would fail here.
    auto point = [&](auto change) {
        CloudScenePoint changed = good;
        change(changed);
        return scene_of({good, changed});
    };
    auto segment = [&](auto change) {
        CloudSceneSegment changed = line;
        change(changed);
        return scene_of({good}, {line, changed});
    };
    // Three points need 3 * 48 = 144 bytes, so a buffer of 143 is one byte short.
    auto scene = [&](auto change) {
        CloudScene changed = scene_of({good, good, good});
        change(changed);
        return changed;
    };
    // Limits are tried just past their edge: a side of 719 for a width of 720, or a size of 2048
    // for a radius of 1024. Rows with two faults fix the order of the checks: alpha before colour,
    // and colour before size.
    const struct {
        CloudScene scene;
        std::string_view message;
        CloudLimits limits = {};
    } cases[] = {
        {scene([](auto& s) { s.width = 0; }), "3D 화면 크기가 범위를 벗어났다"},
        {scene([](auto& s) { s.height = 8193; }), "3D 화면 크기가 범위를 벗어났다", {.side = 16384}},
        {scene([](auto&) {}), "3D 화면 크기가 범위를 벗어났다", {.side = 719}},
        {scene([](auto&) {}), "더하기 누적 버퍼가 GPU 한도를 넘었다", {.buffer = width * height * 16 - 1}},
        {scene([](auto& s) { s.settings.blend = CloudBlend::Normal; }),
         "점·선 개수가 GPU 버퍼 한도를 넘었다",
         {.buffer = 143}},
        {scene([](auto& s) { s.settings.falloff = 1.01; }), "거리 감쇠는 0~1이어야 한다"},
        {scene([](auto& s) { s.settings.transform.anchor.x = NAN; }), "카메라나 변형 값이 유한하지 않다"},
        {point([](auto& p) {
             p.color = {2, 0, 0, NAN};
         }),
         "알파 범위는 0~1이다"},
        {point([](auto& p) { p.color.g = 1.5f, p.size = -1; }), "점과 선의 sRGB 색은 0~1이어야 한다"},
        {point([](auto& p) { p.size = NAN; }), "점의 위치, 크기 또는 밝기가 잘못됐다"},
        {point([](auto& p) { p.size = 2048; }), "화면 반지름이 1023픽셀을 넘었다"},
        {segment([](auto& s) { s.to.y = INFINITY; }), "선 위치나 굵기가 잘못됐다"},
        {segment([](auto& s) { s.width = 2048; }), "화면 반지름이 1023픽셀을 넘었다"},
    };
    for (const auto& c : cases) EXPECT_EQ(fault(c.scene, c.limits), c.message);

    // Points come before lines, and the first faulty one is reported.
    std::vector<CloudScenePoint> many(20000, good);
    // Neighbouring points get different faults, so the message tells which of them was reported.
    many[19000].size = NAN;
    many[19001].color.a = 2;
    EXPECT_EQ(fault(scene_of(many, {{white, {NAN, 0, 0}, {}, 1}})), "점의 위치, 크기 또는 밝기가 잘못됐다");
}

TEST(CloudInstances, KeepTheirOrderOnAllCores) {
    std::vector<CloudScenePoint> points;
    // Every third point is behind the camera, so 10000 of the 30000 are dropped. The gaps are
    // spread evenly, which means the survivors have to be packed together without changing places.
    for (int i = 0; i < 30000; ++i)
        points.push_back({white, {double(i % 700), double(i / 700), i % 3 ? 0. : -2000.}, 1, 1});
    CloudScene scene = scene_of(points);
    scene.settings.blend = CloudBlend::Normal;
    const CloudDrawList list = list_cloud_instances(scene, {}).value();
    ASSERT_EQ(list.instances.size(), 20000);
    ASSERT_EQ(list.depths.size(), 20000);
    // Counts the survivors only, while i counts the source points. The checks are fatal, since one
    // misplaced record would shift all that follow.
    size_t at = 0;
    for (int i = 0; i < 30000; ++i) {
        if (i % 3 == 0) continue;
        ASSERT_EQ(list.instances[at].a[0], i % 700 * 16);
        ASSERT_EQ(list.instances[at].a[1], i / 700 * 16);
        ++at;
    }
}

TEST(ClipSegment, KeepsWhatTheScreenAndItsMarginShow) {
    // With a 10 by 10 screen and a margin of 2, the visible range is -2 to 12 on both axes. The
    // third line climbs 10 over 20, so at x = -2 it has reached y = 4. The last one is already
    // near y = 17.8 there, below the range.
    const struct {
        Point from, to, new_from, new_to;
        bool visible;
    } cases[] = {
        {{1, 1}, {9, 9}, {1, 1}, {9, 9}, true},
        {{-2, 5}, {12, 5}, {-2, 5}, {12, 5}, true},  // both exactly on the border
        {{-10, 0}, {10, 10}, {-2, 4}, {10, 10}, true},
        {{5, -10}, {5, 30}, {5, -2}, {5, 12}, true},
        {{-10, 5}, {-3, 5}, {-10, 5}, {-3, 5}, false},
        {{-10, 8}, {8, 30}, {-2, 0}, {0, 0}, false},  // misses the corner
    };
    for (const auto& c : cases) {
        Point from = c.from, to = c.to;
        EXPECT_EQ(clip_segment_to_screen(from, to, 10, 10, 2).value(), c.visible) << c.from.x;
        if (!c.visible) continue;
        EXPECT_NEAR(distance(from, c.new_from), 0, 1e-12);
        EXPECT_NEAR(distance(to, c.new_to), 0, 1e-12);
    }
    // The line ends before 8192 + 2000 and needs no cut, yet the call must fail: the range check
    // does not depend on whether something is clipped.
    Point from = {0, 0}, to = {9300, 0};
    EXPECT_EQ(fmt_three_d_error(clip_segment_to_screen(from, to, 8192, 10, 2000).error()),
              "선의 화면 잘림 계산 범위를 넘었다");
}

TEST(ParticleInstances, ChecksPieces) {
    const CloudParticle disc = {{100, 50, 0}, 10, white, 0, {}};
    auto with = [&](auto change) {
        CloudParticle changed = disc;
        change(changed);
        return std::vector{disc, changed};
    };
    using Piece = CloudParticle::Piece;
    // A piece is given as x, y, width and height. 9 + 2 passes the edge of a picture 10 wide, but
    // 9 + 1 ends exactly on it and is allowed.
    const struct {
        std::vector<CloudParticle> particles;
        std::optional<FrameSize> source;
        std::string_view message;
    } cases[] = {
        {with([](auto& p) { p.angle = INFINITY; }), {}, "입자 회전이 유한하지 않다"},
        {with([](auto& p) {
             p.piece = Piece{0, 0, 1, 1};
         }),
         {},
         "입자 조각을 읽을 텍스처가 없다"},
        {with([](auto& p) {
             p.piece = Piece{9, 0, 2, 1};
         }),
         FrameSize{10, 10}, "입자 조각이 비었거나 텍스처 범위를 벗어났다"},
        {with([](auto& p) {
             p.piece = Piece{9, 0, 1, 10};
         }),
         FrameSize{10, 10}, ""},
    };
    for (const auto& c : cases) {
        const auto list = list_particle_instances(width, height, {}, c.particles, c.source, {});
        EXPECT_EQ(list ? "" : fmt_three_d_error(list.error()), c.message);
    }
    // At x = -9 a radius of 5 would not reach the screen, but the turned sprite must still be
    // listed.
    const auto turned = with([](auto& p) { p.piece = Piece{2, 3, 4, 5}, p.angle = 90, p.position.x = -9; });
    const Instance sprite =
        list_particle_instances(width, height, {}, turned, FrameSize{10, 10}, {})->instances.at(1);
    // The height 5 goes into the bits above the width 4. The corner in b is in whole pixels of the
    // picture, not in sixteenths.
    EXPECT_EQ(sprite.kind, SpriteBit | 5 << 16 | 4);
    EXPECT_EQ(std::pair(sprite.b[0], sprite.b[1]), std::pair(2, 3));
    EXPECT_EQ(std::pair(sprite.dir[0], sprite.dir[1]), std::pair(0, 65536));
}

Instance disc_at(int32_t x, int32_t y, int32_t radius) {
    return {{x * 16, y * 16}, {x * 16, y * 16}, {}, radius * 16, SoftPointKind, {}};
}

TEST(TileLists, HoldEachInstanceWhereItReaches) {
    const TileGrid grid = shader_tiles(20, 10);  // 3 columns, 2 rows
    const Instance instances[] = {disc_at(4, 4, 3), disc_at(-9, 4, 3), disc_at(30, 4, 3), disc_at(10, 5, 100),
                                  disc_at(20, 9, 1)};
    const TileLists lists = build_tile_lists(grid, instances);
    // The first 7 numbers are offsets: where each of the 6 tiles starts, then the end. Tile 0 owns
    // 7 to 9, which holds instances 0 and 3. Instance 4 spans y from 8 to 10 and is listed in both
    // rows of the last column. Instances 1 and 2 are off the screen.
    const std::vector<uint32_t> wanted = {7, 9, 10, 12, 13, 14, 16, 0, 3, 3, 3, 4, 3, 3, 3, 4};
    EXPECT_EQ(std::vector(lists.begin(), lists.end()), wanted);
    EXPECT_EQ(count_tile_entries(grid, instances), 9);

    std::vector<uint32_t> wide;
    // Instance 3 reaches 6 tiles, more than the 4 allowed, so it moves to the separate list and 3
    // entries remain after the offsets.
    EXPECT_EQ(build_tile_lists(grid, instances, &wide, 4).size(), 7 + 3);
    EXPECT_EQ(wide, std::vector<uint32_t>{3});
    EXPECT_EQ(build_tile_lists(grid, {}).size(), 7);
}

TEST(SortByDepth, PutsTheFarthestFirstAndKeepsTies) {
    const double depths[] = {1, 5, 2, 5, 9};
    uint32_t list[] = {0, 1, 2, 3, 4};
    sort_by_depth(list, depths);
    // The indices are sorted, not the depths. Instances 1 and 3 are both at depth 5 and keep their
    // order.
    EXPECT_EQ(std::vector(list, list + 5), (std::vector<uint32_t>{4, 1, 3, 2, 0}));
    EXPECT_TRUE(sorted_far_to_near(std::vector{5., 5., 4.}));
    EXPECT_FALSE(sorted_far_to_near(std::vector{1., 2.}));
}

}  // namespace
}  // namespace stage
