/*
 * Tests resource creation, error messages, texture reuse and parameter blocks on a real device.
 * Most tests share the fixture's `gpu`; the one that ages the pool makes its own device, so its
 * frame count starts apart from the others. Reuse is observed by comparing pointers or handles,
 * and parameter blocks by drawing one pixel and reading it back.
 */
#include "stage-gpu/objects.h"

#include <gtest/gtest.h>

#include "stage-gpu/fullscreen.h"
#include "stage-gpu/test_pictures.h"

namespace stage {
namespace {

class Objects : public GpuTest {};

// We keep our own copy of the formats' numbers. If one were wrong, the library's message would name another
// format.
TEST_F(Objects, FormatsAreThoseOfTheLibrary) {
    const std::pair<WGPUTextureFormat, const char*> formats[] = {
        {WGPUTextureFormat_R8Unorm, "R8Unorm"},           {WGPUTextureFormat_RG8Unorm, "RG8Unorm"},
        {WGPUTextureFormat_RGBA8Unorm, "RGBA8Unorm"},     {WGPUTextureFormat_BGRA8Unorm, "BGRA8Unorm"},
        {WGPUTextureFormat_R16Float, "R16Float"},         {WGPUTextureFormat_RG16Float, "RG16Float"},
        {WGPUTextureFormat_RGBA16Float, "RGBA16Float"},   {WGPUTextureFormat_R32Uint, "R32Uint"},
        {WGPUTextureFormat_R32Float, "R32Float"},         {WGPUTextureFormat_RGBA32Float, "RGBA32Float"},
        {WGPUTextureFormat_Depth32Float, "Depth32Float"},
    };
    for (auto [format, name] : formats) {
        // The texture can only be rendered to, so the write below must be refused.
        WGPUTextureDescriptor texture{.usage = WGPUTextureUsage_RenderAttachment, .format = format};
        GpuScope scope(*gpu);
        GpuHandle made(wgpuDeviceCreateTexture(gpu->device, &texture));
        WGPUTexelTexture from{.texture = made};
        // Closed before the write, so that a failure to create the texture can't pass for the
        // expected refusal.
        EXPECT_FALSE(scope.close()) << name;
        // The error describes the texture, since nothing can be copied into one without that usage.
        GpuScope refusal(*gpu);
        WGPUTexelLayout layout{0, 256, 1};
        WGPUExtent size;
        wgpuQueueWriteTexture(gpu->queue, &from, name, 16, &layout, &size);
        auto fault = refusal.close();
        ASSERT_TRUE(fault) << name;
        EXPECT_NE(fault->text.find("TextureFormat::" + std::string(name)), std::string::npos) << fault->text;
    }
}

TEST_F(Objects, ErrorsNameWhatWasMade) {
    // Relies on a device whose limit for a 2D texture's side is below 9000.
    auto made = create_stage_texture(*gpu, "fill", 9000, 4);
    ASSERT_FALSE(made);
    const std::string text = fmt_gpu_resource_error(made.error());
    // Position 0 means that the text must begin with this. What follows the dash is the library's
    // own wording and isn't compared.
    EXPECT_EQ(text.find("GPU 자원 검증에 실패했다. fill 9000×4 Rgba16Float — "), 0) << text;
}

TEST_F(Objects, RefusesTexturesOfTheWrongKind) {
    // No GPU objects are needed, since the check reads only the descriptive fields.
    GpuTexture fits{.width = 4,
                    .height = 4,
                    .format = WGPUTextureFormat_RGBA16Float,
                    .usage = WGPUTextureUsage_TextureBinding | WGPUTextureUsage_CopySrc};
    EXPECT_TRUE(check_texture_format_usage(fits, WGPUTextureFormat_RGBA16Float));
    GpuTexture array = fits, samples = fits, flat = fits;
    array.layers = 3;
    samples.samples = 4;
    // This case is wrong in two ways: it is one-dimensional and lacks TEXTURE_BINDING.
    flat.dimension = WGPUTextureDimension_1D;
    flat.usage = WGPUTextureUsage_CopySrc;
    const std::string wanted =
        "표본 1개인 2D 텍스처 한 장에 Rgba16Float 형식과 TEXTURE_BINDING 용도가 필요하다. 실제 값은 ";
    const std::pair<GpuTexture, std::string> cases[] = {
        {array, "D2, 깊이 또는 장수 3, 표본 1개, Rgba16Float, COPY_SRC | TEXTURE_BINDING"},
        {samples, "D2, 깊이 또는 장수 1, 표본 4개, Rgba16Float, COPY_SRC | TEXTURE_BINDING"},
        {flat, "D1, 깊이 또는 장수 1, 표본 1개, Rgba16Float, COPY_SRC"},
    };
    for (const auto& [texture, actual] : cases) {
        auto checked = check_texture_format_usage(texture, WGPUTextureFormat_RGBA16Float);
        ASSERT_FALSE(checked);
        EXPECT_EQ(fmt_gpu_resource_error(checked.error()), wanted + actual);
    }
}

TEST_F(Objects, TexturesAreUsedAgain) {
    // The temporary owner ends with this statement, which returns the texture to the pool. The
    // pointer is only compared, never followed.
    const void* first = create_stage_texture(*gpu, "a", 33, 17).value().get();
    StageTexture second = create_stage_texture(*gpu, "b", 33, 17).value();
    EXPECT_EQ(second.get(), first);
    EXPECT_NE(create_stage_texture(*gpu, "c", 33, 17).value().get(), first);  // still in use
    EXPECT_NE(create_stage_texture(*gpu, "d", 33, 17, WGPUTextureFormat_R16Float).value().get(), first);

    // Textures used by commands aren't given out again before these are submitted.
    GpuCommands commands(*gpu);
    commands.hold(second);
    // Now `commands` is the only owner, so the texture stays out of the pool until submit clears
    // its list.
    second.reset();
    StageTexture third = create_stage_texture(*gpu, "e", 33, 17).value();
    EXPECT_NE(third.get(), first);
    ASSERT_TRUE(commands.submit());
    // `third` is still alive here, so its texture can't be the one that is found.
    EXPECT_EQ(create_stage_texture(*gpu, "f", 33, 17).value().get(), first);
}

TEST_F(Objects, IdleTexturesGoAfterTwoFrames) {
    auto device = create_stage_gpu().value();
    // Returns a handle to the GPU texture while its owner goes straight back to the pool. Keeping
    // this handle therefore doesn't count as using the pooled texture.
    auto take = [&] { return GpuHandle(create_stage_texture(*device, "b", 9, 9).value()->texture); };
    const auto first = take();
    for (int frame = 0; frame < 2; ++frame) age_gpu_pool(*device);
    EXPECT_EQ(take().get(), first.get());
    // The take above stamped the texture anew, so idle frames are counted from there; the third
    // one is too many.
    for (int frame = 0; frame < 3; ++frame) age_gpu_pool(*device);
    EXPECT_NE(take().get(), first.get());
    // A texture that outlives its device frees itself.
    StageTexture survivor = create_stage_texture(*device, "a", 8, 8).value();
    // `survivor` is destroyed at the end of the test, so its deleter runs after the device has
    // gone.
    device.reset();
}

TEST_F(Objects, BlocksLargerThanTheSharedBufferWork) {
    // Reading the last element of each array also checks the bound sizes. If the padding of `more`
    // were bound too, its last element would be zero and the result 0.25 instead of 0.75.
    static constexpr std::string_view last = R"(
@group(0) @binding(0) var<storage, read> values: array<vec4f>;
@group(0) @binding(1) var<storage, read> more: array<vec4f>;
@fragment fn last(@builtin(position) at: vec4f) -> @location(0) vec4f {
    return values[arrayLength(&values) - 1u] + more[arrayLength(&more) - 1u];
})";
    // The large array has 160,000 bytes, more than the 65,536 of a shared chunk; the small one has
    // 16.
    std::vector<float> large(40000, 0.25f), small(4, 0.5f);
    GpuCommands commands(*gpu);
    StageTexture drawn;
    // Fills several chunks before `more` is added. With an alignment of 256 bytes a chunk holds
    // 256 blocks, so 600 fill two and part of a third.
    for (int i = 0; i < 600; ++i) ASSERT_TRUE(commands.parameters(std::as_bytes(std::span(small))));
    auto more = commands.parameters(std::as_bytes(std::span(small)));
    ASSERT_TRUE(more);
    auto made =
        draw_texture(commands, {"last", last, "last", 1, 1}, std::as_bytes(std::span(large)), {*more});
    ASSERT_TRUE(made) << fmt_gpu_resource_error(made.error());
    ASSERT_TRUE(commands.submit());
    EXPECT_EQ(first_pixel(Picture(*made, PixelRepresentation::LinearPremul16F)),
              (std::array{0.75f, 0.75f, 0.75f, 0.75f}));
}

}  // namespace
}  // namespace stage
