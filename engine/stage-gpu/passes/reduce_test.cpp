/*
 * Checks that a reduced picture can stand in for the original on a canvas, and that a picture made
 * from a file drops its pixels and reads them again at the right moments. The first test draws the
 * whole and the reduced picture through the same compositor path and compares the encoded bytes.
 * The second walks one picture through frames, `reduced`, `let_go` and `pixels` in a fixed order;
 * each step relies on the idle counts and on the number of reads that the steps before it left
 * behind.
 */
#include "stage-gpu/passes/reduce.h"

#include <cmath>

#include "stage-gpu/canvas/canvas.h"
#include "stage-gpu/test_pictures.h"

namespace stage {
namespace {

class Reduce : public GpuTest {};

// 2600 × 1700 is 4,420,000 pixels, just above the 4,194,304 below which `size_to_keep` leaves a
// picture alone. Anything smaller than that would make `reduced` return nothing.
constexpr uint32_t width = 2600, height = 1700;

// Has waves of many lengths, a hard edge, and a transparent corner whose colour must not show.
std::shared_ptr<std::vector<uint8_t>> photograph() {
    auto pixels = std::make_shared<std::vector<uint8_t>>(size_t(width) * height * 4);
    uint8_t* to = pixels->data();
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x, to += 4) {
            // The waves shorten towards the right, from about 520 pixels at x = 0 to about 37 at
            // the right edge.
            const double wave = std::sin(x * (x + 400.0) * 3e-5) * std::sin(y * 0.03);
            const bool clear = x > 2000 && y > 1200;
            to[0] = clear ? 255 : uint8_t(120 + 100 * wave);
            to[1] = x > 1300 ? 230 : 30;
            to[2] = uint8_t(255 * y / height);
            to[3] = clear ? 0 : 255;
        }
    return pixels;
}

// Without `reads` the reader fails, as for a file that has vanished; with it, each read is
// counted. The bytes point into the vector, so tests can recognise them by address.
Picture of_file(const std::shared_ptr<std::vector<uint8_t>>& pixels, int* reads = nullptr) {
    const PixelBytes bytes(pixels, pixels->data());
    const PictureReader read = [bytes, reads]() -> Result<PixelBytes, std::string> {
        if (!reads) return fail(std::string("the file is gone"));
        ++*reads;
        return bytes;
    };
    return Picture(bytes, read, width, height);
}

// The bytes of a small canvas that shows the picture.
PixelBytes draw(StageGpu& gpu, const Picture& picture, double scale, bool gamma) {
    Compositor compositor = create_compositor(gpu, true);
    compositor.gamma = gamma;
    // Makes up for the smaller size, so that both versions cover the same part of the canvas. At
    // scale 0.4 the reduced picture is 1838 wide and is drawn at 0.4 × 2600 / 1838, about 0.57.
    const double across = double(width) / picture.width(), down = double(height) / picture.height();
    const CanvasLayer layer = {.transform = Affine::translate({1.4, 2.7}) * Affine::rotate(0.02) *
                                            Affine::scale(scale * across, scale * down),
                               .width = picture.width(),
                               .height = picture.height(),
                               .picture = picture,
                               .opacity = 1,
                               .blend = BlendMode::Normal};
    const CanvasSettings settings{
        .width = 300, .height = 200, .background = {0.5f, 0.5f, 0.5f, 1}, .final_quality = true};
    const Picture canvas = composite_layer_onto_canvas(compositor, settings, {&layer, 1}).value();
    return compositor.executor->encode(compositor, canvas, {.gamma = gamma}).value().pixels(gpu).value();
}

TEST_F(Reduce, LooksLikeThePictureItself) {
    const auto pixels = photograph();
    for (const bool gamma : {false, true})
        for (const double scale : {0.4, 0.3, 0.11}) {
            const Picture whole = of_file(pixels), smaller = whole.reduced(1 / scale, gamma).value();
            ASSERT_TRUE(smaller);
            // The steps of `size_to_keep` leave a reduction of at least 1.5 and less than 1.5 ×
            // √2, about 2.12, to the canvas; 2.2 adds room for rounding.
            EXPECT_LT(smaller.width(), width * scale * 2.2);
            const PixelBytes expected = draw(*gpu, whole, scale, gamma),
                             found = draw(*gpu, smaller, scale, gamma);
            double squares = 0;
            for (size_t i = 0; i < 300 * 200 * 4; ++i)
                squares += std::pow(double(expected.get()[i]) - found.get()[i], 2);
            EXPECT_LT(std::sqrt(squares / (300 * 200 * 4)), 1.5) << scale << (gamma ? ", gamma" : "");
        }
    // 1.2 is below the least reduction of 1.5, so the picture keeps its own size.
    EXPECT_FALSE(of_file(pixels).reduced(1.2, false).value());
}

TEST_F(Reduce, PixelsOfFilesAreLetGoAndReadAgain) {
    const auto pixels = photograph();
    int reads = 0;
    const auto spare_after = [](const Picture& picture, int frames) {
        for (int i = 0; i < frames; ++i) picture.begin_frame();
        return picture.spare_bytes();
    };
    const Picture picture = of_file(pixels, &reads);
    EXPECT_EQ(spare_after(picture, 1), 0u);  // it is still to be drawn
    const Picture smaller = picture.reduced(4, false).value();
    // Nobody has needed the pixels themselves, so `reduced` made them spare at once, without
    // waiting three frames.
    EXPECT_EQ(picture.spare_bytes(), picture.bytes());  // it was drawn, but only the smaller one was needed
    picture.let_go();
    EXPECT_EQ(picture.spare_bytes(), 0u);
    // The smaller picture was not idle and survived `let_go`, so it is found again without a read.
    EXPECT_TRUE(picture.reduced(4, false).value().same_as(smaller));
    EXPECT_EQ(reads, 0);
    EXPECT_EQ(picture.pixels(*gpu).value().get(), pixels->data());
    EXPECT_EQ(picture.pixels(*gpu).value().get(), pixels->data());
    EXPECT_EQ(reads, 1);
    // Ten frames are more than the three after which the pixels and the smaller picture both count
    // as spare.
    EXPECT_EQ(spare_after(picture, 10), picture.bytes() + smaller.bytes());
    picture.let_go();
    EXPECT_TRUE(picture.texture(*gpu));
    EXPECT_EQ(reads, 2);

    const Picture lost = of_file(pixels);
    EXPECT_EQ(spare_after(lost, 10), lost.bytes());
    lost.let_go();
    const auto refused = lost.pixels(*gpu);
    ASSERT_FALSE(refused);
    EXPECT_NE(fmt_gpu_resource_error(refused.error()).find("the file is gone"), std::string::npos);
}

}  // namespace
}  // namespace stage
