// Tests gradients and images.
#include "base/simd.h"
#include "stage-core/pixels.h"
#include "stage-paint/raster/testing.h"

namespace stage {
namespace {

using namespace testing_pictures;

// Draws a single shape. The default size matters, because the tests below place gradients and
// count image columns for a picture 40 pixels wide.
Image draw_shape(const ShapeItem& shape, int width = 40, int height = 40) {
    return draw({std::make_shared<ShapeItem>(shape)}, width, height);
}

// The stops run from black to white, so one channel of one pixel shows the offset there. Expected
// offsets are taken at pixel centres: pixel 9 of a gradient 40 long has 9.5 / 40. For the diamond,
// pixel (24, 25) lies (4.5, 5.5) from the centre, and the sum 10 is half the radius.
TEST(Raster, GradientsReachTheirOffsets) {
    const std::vector<PaintStop> stops{{0, 0, 0, 1, 0}, {1, 1, 1, 1, 1}};
    const Point c{20, 20};
    const struct {
        const char* what;
        ShapeBrush brush;
        int x, y;
        double offset;  // at the centre of the pixel
    } cases[] = {
        {"linear", LinearBrush{stops, {0, 0}, {40, 0}}, 9, 30, 9.5 / 40},
        {"before its start", LinearBrush{stops, {20, 0}, {40, 0}}, 9, 30, 0},
        {"radial", RadialBrush{stops, c, c, 20}, 34, 20, 14.5 / 20},
        // On the axis, the offset grows from the focus at 10 to the circle's right side at 40 and to its left
        // side at 0.
        {"radial with a focus", RadialBrush{stops, {20, 20.5}, {10, 20.5}, 20}, 29, 20, 19.5 / 30},
        {"left of the focus", RadialBrush{stops, {20, 20.5}, {10, 20.5}, 20}, 4, 20, 5.5 / 10},
        {"conic, a quarter", ConicBrush{stops, c, 0}, 20, 39, 0.25},
        {"conic, turned", ConicBrush{stops, c, 90}, 0, 20, 0.25},
        {"diamond", DiamondBrush{stops, c, 20, 0}, 24, 25, 10.0 / 20},
        {"diamond, beyond", DiamondBrush{stops, c, 20, 0}, 1, 1, 1},
    };
    for (const auto& test : cases) {
        ShapeItem shape = painted(test.brush);
        shape.srgb_interpolation = true;
        // Blending sRGB values makes the channel proportional to the offset.
        EXPECT_NEAR(draw_shape(shape).at(test.x, test.y).g, 255 * test.offset, 2.5) << test.what;
        shape.srgb_interpolation = false;
        // Blending linear light means the offset has to be encoded afterwards: 0.25 becomes about
        // 0.54, or 137 instead of 64.
        EXPECT_NEAR(draw_shape(shape).at(test.x, test.y).g, 255 * linear_to_srgb(test.offset), 4)
            << test.what;
    }
}

// If neighbouring pixels have similar offsets, their colours are looked up together.
TEST(Raster, GradientsOfAnyLengthAreTheSameOnAllProcessors) {
    // The channels repeat after 2, 3 and 5 stops, so a colour taken from a wrong place in the
    // table is unlikely to match by chance.
    std::vector<PaintStop> stops;
    for (int i = 0; i <= 100; ++i)
        stops.push_back({float(i % 2), float(i % 3) / 2, float(i % 5) / 4, 1, float(i) / 100});
    const Point c{150.3, 11.2};
    // A table has 256 colours up to a length of 256 and 512 at 257. Neighbours in a linear
    // gradient are therefore about 8.5 colours apart at length 30, just under 2 at 129, and 1 at
    // 255, if the shape isn't scaled.
    for (const double length : {30.0, 128.1, 129.0, 131.0, 136.0, 140.0, 147.0, 170.0, 255.0, 257.0, 900.0}) {
        const ShapeBrush brushes[] = {
            LinearBrush{stops, c, c + Point{length, 0}},
            LinearBrush{stops, c, c - Point{length, 0}},
            RadialBrush{stops, c, c, length},
            RadialBrush{stops, c, c - Point{length / 9, 2}, length},
            DiamondBrush{stops, c, length, 0},
        };
        for (const ShapeBrush& brush : brushes) {
            const ShapeItem shape = painted(brush, circle(c, 140));
            // The basic level is the reference, and the others must match it in every byte,
            // without a tolerance.
            limit_simd_level(SimdLevel::Basic);
            const Image wanted = draw_shape(shape, 301, 60);
            for (const SimdLevel level : {SimdLevel::Avx2, SimdLevel::Avx512}) {
                limit_simd_level(level);
                EXPECT_TRUE(draw_shape(shape, 301, 60).bytes == wanted.bytes)
                    << "brush " << brush.index() << " of " << length << " with " << int(level);
            }
        }
    }
    // The limit isn't tied to this test, so it is raised again for whatever runs next.
    limit_simd_level(SimdLevel::Avx512);
}

TEST(Raster, GradientsFadeWithoutDarkFringes) {
    // The second colour is transparent, so it never shows.
    const std::vector<PaintStop> stops{{1, 0, 0, 1, 0, 1}, {0, 1, 0, 1, 1, 0}};
    const Image image = draw_shape(painted(LinearBrush{stops, {0, 0}, {40, 0}}));
    for (int x = 0; x < 40; ++x) {
        // Red equals alpha only if colours are multiplied by their alpha before they are blended.
        // Halfway, that gives 128 for both; blending first would halve red twice, to 64.
        EXPECT_EQ(image.at(x, 5).r, image.alpha(x, 5)) << x;
        EXPECT_NEAR(image.alpha(x, 5), 255 * (1 - (x + 0.5) / 40), 2) << x;
    }
}

// The image has four columns with the reds 10, 20, 30 and 40. A shift by half a pixel puts pixel
// centres on the borders between columns: with Repeat, the first one lies between 40 and 10 and
// becomes 25. Scaled by 4, pixel 2 has its centre at 0.625, which is 0.125 past the middle of the
// first column, hence 11.
TEST(Raster, ImagesGoOnAsTheirModeSays) {
    const struct {
        ImageMode mode;
        Affine place;
        std::vector<int> reds;  // red of the first pixels
    } cases[] = {
        {ImageMode::Repeat, {}, {10, 20, 30, 40, 10, 20}},
        {ImageMode::Reflect, {}, {10, 20, 30, 40, 40, 30, 20, 10, 10}},
        {ImageMode::Pad, Affine::translate({2, 0}), {10, 10, 10, 20, 30, 40, 40, 40}},
        {ImageMode::Repeat, Affine::translate({-5, 0}), {20, 30, 40, 10}},
        {ImageMode::Repeat, Affine::translate({0.5, 0}), {25, 15, 25, 35, 25}},
        {ImageMode::Reflect, Affine::translate({-3.5, 0}), {40, 35, 25, 15, 10, 15}},
        {ImageMode::Pad, Affine::scale(4, 4), {10, 10, 11, 14, 16, 19}},
        {ImageMode::Fit, {}, {10, 10, 10, 10, 10}},  // ten pixels per column
    };
    for (const auto& test : cases) {
        ShapeItem shape = painted(columns(test.mode));
        shape.brush_transform = test.place;
        const Image image = draw_shape(shape);
        for (size_t x = 0; x < test.reds.size(); ++x)
            EXPECT_NEAR(image.at(int(x), 0).r, test.reds[x], 1) << int(test.mode) << " at " << x;
    }
    // Pixel 20 has its centre at 2.05 in the image, about midway between the middles of the
    // columns 20 and 30.
    EXPECT_NEAR(draw_shape(painted(columns(ImageMode::Fit))).at(20, 20).r, 25, 1);
}

TEST(Raster, SmallImagesAreTheMeanOfLargeOnes) {
    std::vector<uint8_t> pixels;
    // Makes a checkerboard: adding the row number shifts every other row by one. All four bytes
    // are equal, so alpha can be tested alone.
    for (int i = 0; i < 400 * 300; ++i) pixels.insert(pixels.end(), 4, (i + i / 400) % 2 ? 255 : 0);
    const ImageBrush brush{std::make_shared<std::vector<uint8_t>>(pixels), 400, 300, ImageMode::Fit};
    const Image image = draw_shape(painted(brush));
    // Each pixel covers 10 by 7.5 squares of the board, so it must come out as the mean, 127.5.
    // Reading only the nearest few image pixels could give other values.
    for (int x = 0; x < 40; ++x) EXPECT_NEAR(image.alpha(x, x), 128, 2) << x;
}

}  // namespace
}  // namespace stage
