#include "stage-3d/generate.h"

#include <gtest/gtest.h>

#include <cmath>

#include "base/parallel.h"

namespace stage {
namespace {

using Numbers = std::vector<GeneratorNumber>;

SurfaceFormulas formulas(std::string_view x) {
    return {parse_surface_expression(x).value(), parse_surface_expression("v").value(),
            parse_surface_expression("t").value()};
}

struct Made {
    CloudScene scene;
    std::string fault;
};
Made generate(std::string_view name, const Numbers& numbers, std::string_view x = "u") {
    Made made;
    const SurfaceFormulas given = formulas(x);
    const auto done = generate_cloud(name, numbers, {1, 0, 0, 1}, {0, 1, 0, 1},
                                     name == "surface" ? &given : nullptr, made.scene);
    if (!done) made.fault = fmt_three_d_error(done.error());
    return made;
}

void expect_at(const CloudScenePoint& point, Vec3 at) {
    EXPECT_NEAR(point.position.x, at.x, 1e-9);
    EXPECT_NEAR(point.position.y, at.y, 1e-9);
    EXPECT_NEAR(point.position.z, at.z, 1e-9);
}

TEST(GenerateCloud, PlacesPointsInOrder) {
    const Numbers grid = {{"columns", 5}, {"rows", 3}};
    const struct {
        std::string_view name;
        Numbers more;
        size_t index;
        Vec3 at;
    } cases[] = {
        {"sphere", {}, 0, {0, 200, 0}},
        {"sphere", {}, 6, {0, 0, 200}},  // a quarter turn at half the height
        {"torus", {}, 0, {255, 0, 0}},
        {"torus", {}, 6, {0, 145, 0}},
        {"rose", {{"petals", 1}, {"twist", 90}}, 0, {0, 70, -65}},
        {"rose", {{"petals", 1}}, 14, {200, 0, 35}},
        {"terrain", {{"t", 1}}, 0, {-250, 65 * std::sin(1) * std::cos(-1), -250}},
        {"surface", {{"t", 3}}, 13, {0.75, 1, 3}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Numbers numbers = grid;
        numbers.insert(numbers.end(), c.more.begin(), c.more.end());
        const Made made = generate(c.name, numbers);
        ASSERT_EQ(made.fault, "");
        ASSERT_EQ(made.scene.points.size(), 15);
        EXPECT_EQ(made.scene.segments.size(), 4 * 3 + 5 * 2);
        expect_at(made.scene.points[c.index], c.at);
    }
    const Made helix = generate("helix", {{"count", 2}});
    expect_at(helix.scene.points[0], {200, -225, 0});
    expect_at(helix.scene.points[1], {200, 225, 0});
    EXPECT_EQ(helix.scene.segments.size(), 1);

    const Made scatter = generate("scatter", {});
    expect_at(scatter.scene.points[0],
              {((1664525u + 1013904223u) / 0x1p31 - 1) * 200, scatter.scene.points[0].position.y,
               scatter.scene.points[0].position.z});
    EXPECT_TRUE(scatter.scene.segments.empty());
}

TEST(GenerateCloud, JoinsEachPointLeftwardsThenUpwards) {
    const Made made =
        generate("surface", {{"columns", 2.5}, {"rows", 2}, {"width", 7}, {"size", 3}, {"brightness", 2}});
    ASSERT_EQ(made.scene.points.size(), 6);  // 2.5 columns become 3
    std::vector<std::pair<Vec3, Vec3>> lines;
    for (const CloudSceneSegment& line : made.scene.segments) lines.emplace_back(line.from, line.to);
    auto at = [&](size_t i) { return made.scene.points[i].position; };
    const std::pair<size_t, size_t> wanted[] = {{0, 1}, {1, 2}, {0, 3}, {3, 4}, {1, 4}, {4, 5}, {2, 5}};
    ASSERT_EQ(lines.size(), std::size(wanted));
    for (size_t i = 0; i < lines.size(); ++i)
        EXPECT_EQ(lines[i], std::pair(at(wanted[i].first), at(wanted[i].second))) << i;
    EXPECT_EQ(made.scene.segments[0].width, 7);
    EXPECT_EQ(made.scene.segments[0].color, (Rgba{0, 1, 0, 1}));
    EXPECT_EQ(made.scene.points[0].color, (Rgba{1, 0, 0, 1}));
    EXPECT_EQ(made.scene.points[0].size, 3);
    EXPECT_EQ(made.scene.points[0].brightness, 2);
    EXPECT_TRUE(generate("sphere", {{"width", 0}}).scene.segments.empty());
}

TEST(GenerateCloud, SaysWhatIsWrong) {
    const struct {
        std::string_view name;
        Numbers numbers;
        std::string_view message;
    } cases[] = {
        {"cloud_sphere", {}, "알 수 없는 생성기 cloud_sphere"},
        {"sphere", {{"radius", 1}, {"tube", 5}}, "sphere에 tube 속성이 없다"},
        {"scatter", {{"width", 1}}, "scatter에 width 속성이 없다"},
        {"sphere", {{"radius", 1}, {"radius", -1}}, "radius 중복"},
        {"sphere", {{"columns", 1001}, {"rows", 1000}}, "생성기는 점 100만 개까지 만들 수 있다"},
        {"sphere", {{"columns", 1000}, {"rows", 1000}}, "점·선 개수가 GPU 버퍼 한도를 넘었다"},
        {"sphere", {{"columns", 1000}, {"rows", 1000}, {"width", 0}}, ""},
    };
    for (const auto& c : cases) EXPECT_EQ(generate(c.name, c.numbers).fault, c.message);
    EXPECT_NE(generate("sphere", {{"radius", -1}}).fault, "");
    // The first faulty point is reported, however the work is divided.
    EXPECT_EQ(generate("surface", {{"columns", 500}, {"rows", 500}}, "1/(u-v)").fault,
              "식에서 0으로 나눴거나 계산 범위를 넘었다");

    CloudScene scene;
    const SurfaceFormulas given = formulas("u");
    for (auto [name, with] :
         {std::pair("sphere", &given), std::pair("surface", (const SurfaceFormulas*)nullptr)}) {
        const auto done = generate_cloud(name, {}, {}, {}, with, scene);
        EXPECT_EQ(fmt_three_d_error(done.error()), "surface에서만 x,y,z 식 세 개를 지정해야 한다");
    }
}

}  // namespace
}  // namespace stage
