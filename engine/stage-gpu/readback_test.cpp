/*
 * Tests reading textures back on a real device, mostly with textures whose bytes are numbered by
 * position, so that expected values can be worked out by hand. The tests cover row padding,
 * regions, the order and wording of refusals, recovery after a timeout, and pictures that move
 * between memory and textures. Several reuse one PixelReadback for a second read, which also
 * checks that its buffer is returned or replaced.
 */
#include "stage-gpu/readback.h"

#include <gmock/gmock.h>

#include <numeric>

#include "stage-gpu/fullscreen.h"
#include "stage-gpu/test_pictures.h"
#include "stage-gpu/upload.h"

namespace stage {
namespace {

class Readback : public GpuTest {
  protected:
    // Each byte is its own position, so that any mistake shows.
    static StageTexture numbered(uint32_t width, uint32_t height, WGPUTextureFormat format) {
        StageTexture texture = create_stage_texture(*gpu, "numbered", width, height, format).value();
        write_texture(*gpu, *texture, numbers(width * height * texel_bytes(format)).data());
        return texture;
    }
    static std::vector<uint8_t> numbers(size_t count) {
        std::vector<uint8_t> bytes(count);
        // Wraps after 255, so a byte holds its position modulo 256: the one at 300 is 44.
        std::iota(bytes.begin(), bytes.end(), 0);
        return bytes;
    }
};

TEST_F(Readback, GivesRowsWithoutPadding) {
    // Width 64 fills rows of 256 or 512 bytes exactly and takes the path that copies a region in
    // one block. The others need padding: 65 pixels are 260 or 520 bytes, padded to 512 or 768.
    for (uint32_t width : {1, 64, 65, 100})
        for (WGPUTextureFormat format : {WGPUTextureFormat_RGBA8Unorm, WGPUTextureFormat_RGBA16Float}) {
            auto read = gpu_read_texture(*gpu, *numbered(width, 10, format));
            ASSERT_TRUE(read) << fmt_gpu_error(read.error());
            EXPECT_EQ(*read, numbers(width * 10 * texel_bytes(format)));
        }
}

TEST_F(Readback, RefusesInOrder) {
    // Only a description without a GPU texture behind it, which is enough because every refusal
    // comes before the first GPU call. It starts with several faults at once, and removing them
    // one by one shows which check comes first.
    GpuTexture texture{.width = 4, .height = 4};
    texture.format = WGPUTextureFormat_BGRA8Unorm;
    texture.samples = 4;
    texture.layers = 2;
    auto refusal = [&] { return fmt_gpu_error(gpu_read_texture(*gpu, texture).error()); };
    EXPECT_EQ(refusal(), "이 텍스처 형식은 픽셀을 읽어 올 수 없다: Bgra8Unorm");
    texture.format = WGPUTextureFormat_RGBA8Unorm;
    EXPECT_EQ(refusal(), "이 텍스처는 픽셀을 읽어 올 수 없다: 2D 텍스처 한 장이 아니다");
    texture.layers = 1;
    EXPECT_EQ(refusal(), "이 텍스처는 픽셀을 읽어 올 수 없다: 표본이 여러 개다");
    texture.samples = 1;
    EXPECT_EQ(refusal(), "이 텍스처는 픽셀을 읽어 올 수 없다: COPY_SRC 용도가 없다");
    texture.usage = WGPUTextureUsage_CopySrc;
    // Rows of 8192 × 8 = 65536 bytes need no padding, and 8192 of them make 512 MiB, more than the
    // device allows for one buffer.
    texture.width = texture.height = 8192;
    texture.format = WGPUTextureFormat_RGBA16Float;
    EXPECT_EQ(refusal(), "이 텍스처는 픽셀을 읽어 올 수 없다: 한 번에 읽기에는 너무 크다");
}

TEST_F(Readback, ReadsRegionsOneAfterTheOther) {
    const StageTexture texture = numbered(6, 4, WGPUTextureFormat_BGRA8Unorm);
    PixelReadback target = create_pixel_readback(*gpu, 6, 4).value();
    // The value already there must survive, since the pixels are appended.
    std::vector<uint8_t> out{99};
    // Pixel (1, 2) starts at byte (2 × 6 + 1) × 4 = 52 and the row below it at 76. Pixel (5, 0)
    // starts at 20 and comes last, since the order of the regions counts, not their place in the
    // texture.
    const PixelRect regions[] = {{1, 2, 2, 2}, {5, 0, 1, 1}};
    ASSERT_TRUE(read_texture_pixels(*gpu, target, *texture, regions, out));
    EXPECT_THAT(out, testing::ElementsAre(99, 52, 53, 54, 55, 56, 57, 58, 59, 76, 77, 78, 79, 80, 81, 82, 83,
                                          20, 21, 22, 23));
    out.clear();
    // Uses the buffer that the first read returned. Without regions, all 6 × 4 × 4 = 96 bytes are
    // read.
    ASSERT_TRUE(read_texture_pixels(*gpu, target, *texture, {}, out));
    EXPECT_EQ(out, numbers(96));
}

TEST_F(Readback, ChecksTextureAndRegions) {
    const StageTexture texture = numbered(6, 4, WGPUTextureFormat_RGBA8Unorm);
    PixelReadback target = create_pixel_readback(*gpu, 6, 4).value();
    std::vector<uint8_t> out;
    auto refusal = [&](const GpuTexture& from, std::vector<PixelRect> regions) {
        auto read = read_texture_pixels(*gpu, target, from, regions, out);
        return read ? "" : fmt_gpu_resource_error(read.error());
    };
    const std::string wrong = "픽셀 읽기 영역이 잘못되었습니다";
    EXPECT_EQ(refusal(*texture, {{0, 0, 0, 1}}), wrong);
    EXPECT_EQ(refusal(*texture, {{1, 0, 6, 1}}), wrong);
    // In 32 bits, 2 + 0xffffffff would wrap to 1 and look as if it were inside the texture.
    EXPECT_EQ(refusal(*texture, {{2, 0, 0xffffffff, 1}}), wrong);
    // The right edge is at 1, inside the texture, so only the check for negative positions can
    // refuse this.
    EXPECT_EQ(refusal(*texture, {{-1, 0, 2, 1}}), wrong);
    // Each region is valid, but the first fills all 1024 bytes of the buffer, and the other needs
    // 256 more.
    EXPECT_EQ(refusal(*texture, {{0, 0, 6, 4}, {0, 0, 1, 1}}), "픽셀 읽기 영역이 버퍼보다 큽니다");
    EXPECT_EQ(refusal(*numbered(6, 4, WGPUTextureFormat_RGBA16Float), {}),
              "읽기 버퍼에 6×4 RGBA8 또는 BGRA8 텍스처가 필요하다. 입력은 6×4 Rgba16Float이다");
    EXPECT_EQ(refusal(*numbered(5, 4, WGPUTextureFormat_RGBA8Unorm), {}),
              "읽기 버퍼에 6×4 RGBA8 또는 BGRA8 텍스처가 필요하다. 입력은 5×4 Rgba8Unorm이다");
    // None of the refused reads may have resized the output. The same target must then still work
    // for a valid read.
    EXPECT_TRUE(out.empty());
    EXPECT_EQ(refusal(*texture, {}), "");
    EXPECT_EQ(fmt_gpu_resource_error(create_pixel_readback(*gpu, 0, 9).error()),
              "캔버스 크기 0×9가 잘못됐다. 각 변은 1~8192픽셀이어야 한다");
}

TEST_F(Readback, GoesOnAfterATimeout) {
    const StageTexture texture = numbered(6, 4, WGPUTextureFormat_RGBA8Unorm);
    PixelReadback target = create_pixel_readback(*gpu, 6, 4).value();
    std::vector<uint8_t> out;
    // Puts the deadline before the submission, so end_read waits for zero time.
    const auto patience = std::exchange(gpu->patience, std::chrono::seconds(-1));
    static constexpr std::string_view slow = R"(
@fragment fn slow(@builtin(position) at: vec4f) -> @location(0) vec4f {
    var v = u32(at.x);
    for (var i = 0u; i < 3000u; i++) { v = pcg(v); }
    return vec4f(f32(v));
})";
    // Keeps the GPU busy with work submitted ahead of the copy, so that the copy can't be finished
    // when the wait of zero time checks it. The shader returns a value that depends on the loop,
    // so the loop can't be left out.
    GpuCommands commands(*gpu);
    ASSERT_TRUE(draw_texture(commands, {"slow", slow, "slow", 200, 200}, {}, {}));
    ASSERT_TRUE(commands.submit());
    auto read = read_texture_pixels(*gpu, target, *texture, {}, out);
    ASSERT_FALSE(read);
    EXPECT_EQ(fmt_gpu_resource_error(read.error()),
              "픽셀을 읽어 오지 못했다: The requested Wait timed out before the submission was completed.");
    // The output was enlarged before the wait and must be cut back after the failure.
    EXPECT_TRUE(out.empty());
    gpu->patience = patience;
    // The abandoned read kept the buffer, so this one has to create another.
    ASSERT_TRUE(read_texture_pixels(*gpu, target, *texture, {}, out));
    EXPECT_EQ(out, numbers(96));
}

TEST_F(Readback, PicturesMoveOnceForAllCopies) {
    auto bytes = std::make_shared<std::vector<uint8_t>>(numbers(5 * 3 * 4));
    auto upload = [&](PixelRepresentation kind, uint32_t width, size_t size) {
        // Shares ownership of the vector but points to its data, so the bytes live as long as any
        // picture uses them.
        return upload_video_frame(*gpu, width, 3, kind, PixelBytes(bytes, bytes->data()), size);
    };
    const Picture picture = upload(PixelRepresentation::SrgbStraight8, 5, 60).value(), copy = picture;
    const StageTexture texture = picture.texture(*gpu).value();
    EXPECT_EQ(copy.texture(*gpu).value(), texture);
    // Made from the texture alone, so its pixels have to come from the GPU.
    const Picture back(texture, PixelRepresentation::SrgbStraight8);
    EXPECT_EQ(std::memcmp(back.pixels(*gpu).value().get(), bytes->data(), 60), 0);

    // Another device gets its own texture if there are pixels to make it from.
    auto refusal = [](const auto& result) { return fmt_gpu_resource_error(result.error()); };
    SharedGpu other = create_stage_gpu().value();
    EXPECT_EQ(copy.texture(*other).value()->device, other->identity);
    // The texture on the second device must not replace the one on the first.
    EXPECT_EQ(copy.texture(*gpu).value(), texture);
    EXPECT_EQ(refusal(Picture(texture, PixelRepresentation::SrgbStraight8).texture(*other)),
              "레이어 텍스처를 만든 GPU와 엔진 장치가 다르다");

    EXPECT_EQ(refusal(upload(PixelRepresentation::LinearPremul16F, 5, 60)), "영상 픽셀 표현 LinearPremul16F");
    // One byte less than the 5 × 3 × 4 = 60 that the picture needs.
    EXPECT_EQ(refusal(upload(PixelRepresentation::SrgbStraight8, 5, 59)), "텍스처 크기 5×3, 59바이트");
    // Here the byte count fits the size, 9000 × 3 × 4 = 108000, so it is the width that is
    // refused. The vector holds only 60 bytes, so this must happen before any pixels are read.
    EXPECT_EQ(refusal(upload(PixelRepresentation::SrgbStraight8, 9000, 9000 * 12)),
              "텍스처 크기 9000×3, 108000바이트");
    EXPECT_EQ(refusal(upload(PixelRepresentation::SrgbStraight8, 0, 0)),
              "프레임 크기 FrameSize { width: 0, height: 3 }");
}

}  // namespace
}  // namespace stage
