/*
 * Tests painting into textures on a real device. One test paints a square and reads the texture
 * back to compare single bytes, the other passes wrong targets and compares the messages of the
 * errors. Both get their textures from target(), which states the true size, so a test has to
 * change the size itself to make it wrong.
 */
#include "stage-paint/painter.h"

#include <gmock/gmock.h>

#include "stage-gpu/readback.h"

namespace stage {
namespace {

SharedGpu new_gpu() {
    // A missing device fails the test here, and the null pointer lets the caller stop.
    auto gpu = create_stage_gpu();
    if (!gpu) ADD_FAILURE() << fmt_gpu_error(gpu.error());
    return gpu ? *gpu : nullptr;
}
PaintTarget target(StageGpu& gpu, uint32_t width, uint32_t height,
                   WGPUTextureFormat format = WGPUTextureFormat_RGBA8Unorm) {
    const auto texture = create_stage_texture(gpu, "paint test", width, height, format);
    EXPECT_TRUE(texture);
    return {texture.value_or(nullptr), width, height};
}
Path square(double side) {
    Path path;
    path.move_to({0, 0});
    path.line_to({side, 0});
    path.line_to({side, side});
    path.line_to({0, side});
    return path;
}

TEST(PaintTarget, HoldsTheListAlone) {
    VectorPainter painter;
    for (int device = 0; device < 2; ++device) {  // one painter serves all devices
        const SharedGpu gpu = new_gpu();
        ASSERT_TRUE(gpu);
        const PaintTarget to = target(*gpu, 20, 10);
        // The second turn paints into the same texture. If the first square were still there, its
        // alpha would show through and give about 191 instead of 128.
        for (const float red : {1.0f, 0.5f}) {
            ASSERT_TRUE(paint_draw_list(painter, *gpu, {FillItem{square(8), {}, {red, 0, 0, 0.5f}}}, to));
            const auto pixels = gpu_read_texture(*gpu, *to.texture);
            ASSERT_TRUE(pixels);
            // Colour is stored multiplied by alpha: red 0.5 at alpha 0.5 gives about 64 of 255.
            EXPECT_NEAR((*pixels)[0], 127 * red, 1);
            EXPECT_NEAR((*pixels)[3], 128, 1);
            // The alpha of pixel 9 in the top row, just beyond the square of 8 pixels.
            EXPECT_EQ((*pixels)[4 * 9 + 3], 0);
        }
    }
}

TEST(PaintTarget, IsCheckedBeforeTheList) {
    const SharedGpu gpu = new_gpu();
    ASSERT_TRUE(gpu);
    // The copies share one texture, and only the stated sizes differ from it.
    PaintTarget small = target(*gpu, 20, 10), wide = small, flat = small;
    wide.width = 21;
    flat.height = 0;
    const struct {
        PaintTarget to;
        const char* message;
    } cases[] = {
        {wide, "그릴 크기가 맞지 않는다: 21×10"},
        {flat, "그릴 크기가 맞지 않는다: 20×0"},
        {target(*gpu, 20, 10, WGPUTextureFormat_RGBA16Float),
         "그릴 값이 틀렸다: 대상은 Rgba8Unorm 2D 단일 표본, 단일 mip 렌더용 텍스처여야 한다"},
        {small, "그릴 값이 틀렸다: 열지 않은 묶음을 닫았다"},
    };
    for (const auto& test : cases) {
        VectorPainter painter;
        // The list is wrong as well, since it closes a group that was not opened. That error may
        // only appear in the last case, where the target is right.
        const auto painted = paint_draw_list(painter, *gpu, {Pop{}}, test.to);
        ASSERT_FALSE(painted);
        EXPECT_EQ(fmt_paint_error(painted.error()), test.message);
    }
}

}  // namespace
}  // namespace stage
