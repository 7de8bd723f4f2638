/*
 * Draws flat planes of one colour with chosen depth equations and reads back two pixels of the
 * middle row, near the left and the right edge. Each case becomes a short text, either the two
 * colours or the error, so that a single comparison covers both.
 */
#include "stage-engine/render/depth.h"

#include "stage-engine/render/test_frames.h"

namespace stage {
namespace {

DepthPlane plane(Rgba color, float a, float b, float c) {
    return {wrap_layer_content({PaintContent{16, 16, SolidFill{color}}}), a, b, c};
}

TEST(Depth, OrdersPlanesPixelByPixel) {
    const auto renderer = create_frame_renderer(test_gpu());
    const FrameSpec frame{.width = 16, .height = 16, .gamma = true};
    const Rgba red{1, 0, 0, 1}, blue{0, 0, 1, 1};
    const auto colors = [&](std::vector<DepthPlane> planes) -> std::string {
        const auto drawn = compose_planes_by_depth(*renderer, frame, planes);
        if (!drawn) return fmt_engine_error(drawn.error());
        const PixelBytes bytes = drawn->pixels(*test_gpu()).value();
        const auto* halves = reinterpret_cast<const _Float16*>(bytes.get());
        std::string text;
        // Each pixel has four half floats, so this is the red channel in row 8. For x = 2, the
        // index is 520.
        for (const size_t x : {2, 13}) text += halves[(8 * 16 + x) * 4] > _Float16(0.5) ? 'r' : 'b';
        return text;
    };
    EXPECT_EQ(colors({plane(red, 0, 0, 1), plane(blue, 0, 0, 1)}), "bb");
    EXPECT_EQ(colors({plane(red, 0, 0, 2), plane(blue, 0, 0, 1)}), "rr");
    // Blue has a depth of 2.5 at the centre of pixel 2 and of 13.5 at pixel 13, so it passes red's
    // 8 in between.
    EXPECT_EQ(colors({plane(red, 0, 0, 8), plane(blue, 1, 0, 0)}), "rb");
    const std::string refusal = "깊이 합성 범위 또는 평면 수 한도 초과";
    EXPECT_EQ(colors({}), refusal);
    // This makes 33 copies of the plane, one more than allowed.
    EXPECT_EQ(colors({33, plane(red, 0, 0, 0)}), refusal);
    EXPECT_EQ(colors({plane(red, 1e19f, 0, 0)}), refusal);
}

}  // namespace
}  // namespace stage
