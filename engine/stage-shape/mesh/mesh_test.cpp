// Tests meshes that are made from pictures, and what they show.
#include "stage-shape/mesh/mesh.h"

#include <gmock/gmock.h>

#include "base/parallel.h"

namespace stage {
namespace {

// Colour and alpha get the same value, so the pixels are validly premultiplied for any `value`.
ShapePicture picture(uint32_t width, uint32_t height, uint8_t value) {
    return {std::make_shared<const std::vector<uint8_t>>(size_t(width) * height * 4, value), width, height};
}

TEST(Mesh, Grid) {
    // Ten pixels in steps of 4 make 3 cells per axis, so there are 4 · 4 vertices and 3 · 3 · 2
    // triangles.
    const MeshSpec mesh = make_grid_mesh(picture(10, 10, 1), 4, 0).value();
    EXPECT_EQ(mesh.vertices.size(), 16);
    EXPECT_EQ(mesh.vertices.back().position, (Point{10, 10}));
    EXPECT_EQ(mesh.triangles.size(), 18);
    EXPECT_EQ(mesh.triangles[1], (std::array<uint32_t, 3>{0, 5, 4}));
    // The alpha must exceed the threshold, so 1 is not visible at a threshold of 1.
    EXPECT_TRUE(make_grid_mesh(picture(10, 10, 1), 4, 1)->triangles.empty());
    EXPECT_EQ(make_grid_mesh(picture(10, 10, 1), 4'000'000'000, 0)->triangles.size(), 2);

    const auto error = [](const ShapePicture& source, uint32_t cell) {
        return fmt_shape_part_error(make_grid_mesh(source, cell, 0).error());
    };
    EXPECT_EQ(error(picture(10, 10, 1), 0), "도형 입력 오류: 메시 간격");
    // 1001 · 501 = 501501 vertices, just above the limit of 500000.
    EXPECT_EQ(error(picture(1000, 500, 1), 1), "도형 입력 오류: 메시 정점 수 초과");
    EXPECT_EQ(error(picture(0, 10, 1), 1), "도형 입력 오류: 메시 원본의 크기 또는 미리 곱한 알파");
}

// With half-transparent pixels, any pixel that is drawn twice or not at all stands out.
TEST(Mesh, SharedEdgesAreDrawnOnce) {
    // Only inner vertices are moved. The outline stays a square of 60, so the drawn area is known
    // while the shared edges run at many angles.
    MeshSpec mesh = make_grid_mesh(picture(60, 60, 100), 7, 0).value();
    for (size_t i = 0; i < mesh.vertices.size(); ++i)
        if (Point& p = mesh.vertices[i].position; p.x > 0 && p.x < 60 && p.y > 0 && p.y < 60)
            p = p + Point{std::sin(double(i)) * 2, std::cos(double(i * i)) * 2};
    const auto draw = [&](const Affine& transform) {
        uint64_t total = 0;
        return draw_mesh(mesh, transform, total).value().value();
    };
    const MeshPicture straight = draw({});
    EXPECT_EQ(*straight.picture.pixels, std::vector<uint8_t>(60 * 60 * 4, 100));
    // The negative scale mirrors the mesh, so this also covers triangles whose corners have to be
    // swapped.
    const MeshPicture turned = draw(Affine::rotate(0.3) * Affine::scale(3.7, -2.9));
    size_t covered = 0;
    for (const uint8_t byte : *turned.picture.pixels) {
        // A pixel drawn twice would be 161, and a gap inside would lower the count below.
        EXPECT_TRUE(byte == 0 || byte == 100) << int(byte);
        covered += byte == 100;
    }
    // Four bytes are counted per pixel. The tolerance is for pixels cut by the slanted outline.
    EXPECT_NEAR(double(covered) / 4, 60 * 60 * 3.7 * 2.9, 100);

    set_parallel_threads(1);
    EXPECT_EQ(*draw(Affine::rotate(0.3) * Affine::scale(3.7, -2.9)).picture.pixels, *turned.picture.pixels);
    set_parallel_threads(0);
}

TEST(Mesh, ColoursBetweenPixels) {
    const ShapePicture two{
        std::make_shared<const std::vector<uint8_t>>(std::vector<uint8_t>{0, 0, 0, 255, 200, 0, 0, 255}), 2,
        1};
    uint64_t total = 0;
    const MeshSpec mesh = make_grid_mesh(two, 2, 0).value();
    const auto drawn =
        draw_mesh(mesh, Affine::translate({-3.5, 0}) * Affine::scale(4, 1), total).value().value();
    EXPECT_EQ(drawn.x, -4);
    std::vector<int> red;
    for (size_t i = 0; i < drawn.picture.pixels->size(); i += 4) red.push_back((*drawn.picture.pixels)[i]);
    // The picture covers -3.5 … 4.5, so pixel i has its centre at i / 4 in the source. For i = 3
    // that is 0.75, a quarter of the way between the texel centres 0.5 and 1.5, which gives 50.
    // The last centre lies exactly on the right edge, which doesn't own its line, so it stays
    // empty.
    EXPECT_EQ(red, (std::vector{0, 0, 0, 50, 100, 150, 200, 200, 0}));
}

}  // namespace
}  // namespace stage
