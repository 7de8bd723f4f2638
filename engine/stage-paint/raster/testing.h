// Small pictures, and shapes to draw on them, for tests of the renderer.
#pragma once

#include <gtest/gtest.h>

#include "stage-paint/raster/raster.h"

namespace stage::testing_pictures {

constexpr Rgba black{0, 0, 0, 1}, red{1, 0, 0, 1}, blue{0, 0, 1, 1};

struct Pixel {
    int r, g, b, a;
    bool operator==(const Pixel&) const = default;
};
// GoogleTest finds this by its name and argument type, and uses it to show pixels when a
// comparison fails.
inline void PrintTo(const Pixel& p, std::ostream* out) {
    *out << p.r << "," << p.g << "," << p.b << "," << p.a;
}

struct Image {
    int width, height;
    // Starts as zeros, so whatever isn't drawn stays transparent. It uses the two sizes, which
    // therefore have to be declared first.
    std::vector<uint8_t> bytes = std::vector<uint8_t>(size_t(4 * width * height));

    Pixel at(int x, int y) const {
        // Rows follow each other without padding, at four bytes per pixel. The position isn't
        // checked and must lie within the image.
        const uint8_t* p = &bytes[size_t(4 * (y * width + x))];
        return {p[0], p[1], p[2], p[3]};
    }
    int alpha(int x, int y) const { return at(x, y).a; }
};

inline Image draw(const DrawList& list, int width, int height, const GlyphShaper& glyphs = {}) {
    Image image{width, height};
    VectorRenderer renderer;
    const auto drawn = renderer.draw(
        list, glyphs, {image.bytes.data(), uint32_t(width), uint32_t(height), size_t(4 * width)});
    // The test continues after a failure here, and the image is returned as it is.
    EXPECT_TRUE(drawn);
    return image;
}

// Needs at least one point.
inline Path polygon(std::vector<Point> points) {
    Path path;
    path.move_to(points[0]);
    for (size_t i = 1; i < points.size(); ++i) path.line_to(points[i]);
    path.close();
    return path;
}
inline Path rectangle(double x, double y, double w, double h) {
    return polygon({{x, y}, {x + w, y}, {x + w, y + h}, {x, y + h}});
}
inline Path circle(Point c, double r) {
    // This is 4/3 * (sqrt(2) - 1), the usual handle length for drawing a quarter of a circle as
    // one cubic curve.
    constexpr double k = 0.5522847498;
    const auto at = [&](double x, double y) { return c + Point{x, y} * r; };
    Path path;
    path.move_to(at(1, 0));
    path.cubic_to(at(1, k), at(k, 1), at(0, 1));
    path.cubic_to(at(-k, 1), at(-1, k), at(-1, 0));
    path.cubic_to(at(-1, -k), at(-k, -1), at(0, -1));
    path.cubic_to(at(k, -1), at(1, -k), at(1, 0));
    return path;
}

inline ShapeItem painted(ShapeBrush brush, const Path& path = rectangle(0, 0, 40, 40)) {
    ShapeItem shape;
    shape.path = path;
    shape.brush = std::move(brush);
    return shape;
}
// Has four columns with 10, 20, 30 and 40 in red.
inline ImageBrush columns(ImageMode mode) {
    // Eight pixels make two equal rows, so only the column decides the colour.
    std::vector<uint8_t> pixels;
    for (int i = 0; i < 8; ++i) pixels.insert(pixels.end(), {uint8_t(10 * (i % 4 + 1)), 0, 0, 255});
    return {std::make_shared<std::vector<uint8_t>>(pixels), 4, 2, mode};
}

}  // namespace stage::testing_pictures
