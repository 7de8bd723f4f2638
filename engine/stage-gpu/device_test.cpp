/*
 * Takes a device from creation to loss along the path a renderer takes: a shader draws into a
 * texture, the commands are submitted and the pixels are read back. A gradient with known values
 * shows that a device works, alone or beside others on their own threads. The other tests watch
 * the callbacks and the queue. Each test creates its own device, so one that is lost on purpose
 * serves no other test.
 */
#include "stage-gpu/device.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "stage-gpu/fullscreen.h"
#include "stage-gpu/readback.h"

// Declared only here: makes the device fail as if its driver had crashed.
extern "C" void wgpuDeviceForceLoss(WGPUDevice, WGPUDeviceLostReason, WGPUStringView message);

namespace stage {
namespace {

constexpr std::string_view gradient = R"(
@group(0) @binding(0) var<uniform> size: vec4f;
@fragment fn gradient(@builtin(position) at: vec4f) -> @location(0) vec4f {
    return work(vec4f(floor(at.xy) / size.xy, size.z, 1.0));
})";

// Red grows by 4 steps per pixel to the right, green by 8 per pixel downwards.
Result<std::vector<uint8_t>, GpuResourceError> draw_gradient(StageGpu& gpu, WGPUTextureFormat format) {
    // A row of 65 pixels takes 260 bytes, just over the 256 to which WebGPU aligns rows when it
    // copies a texture to a buffer. Padding left in the result would therefore change its size and
    // shift the rows.
    StageTexture target = TRY(create_stage_texture(gpu, "gradient", 65, 7, format));
    const GpuPipeline* pipeline = TRY(fullscreen_pipeline(gpu, gradient, "gradient", format));
    GpuCommands commands(gpu);
    // Pixel x = 10 gives 10 / 63.75 = 40 / 255, which is stored as 40. The shader rounds the
    // position down because pixel centres lie at .5.
    const float size[] = {255 / 4.f, 255 / 8.f, 1, 0};
    TRY(run_fullscreen_pass(commands, *pipeline, target, bytes_of(size), {}));
    TRY(commands.submit());
    return TRY(gpu_read_texture(gpu, *target));
}

void expect_gradient(StageGpu& gpu) {
    auto pixels = draw_gradient(gpu, WGPUTextureFormat_RGBA8Unorm);
    ASSERT_TRUE(pixels) << fmt_gpu_resource_error(pixels.error());
    ASSERT_EQ(pixels->size(), 65 * 7 * 4);
    // The last column is left out, as its 64 * 4 = 256 no longer fits into a byte.
    for (int y = 0; y < 7; ++y)
        for (int x = 0; x < 64; ++x) {
            const uint8_t* p = pixels->data() + (y * 65 + x) * 4;
            ASSERT_NEAR(p[0], x * 4, 1) << x << ' ' << y;
            ASSERT_NEAR(p[1], y * 8, 1) << x << ' ' << y;
            ASSERT_EQ(p[2], 255);
        }
}

TEST(Device, DrawsAndReadsBack) {
    auto gpu = create_stage_gpu();
    ASSERT_TRUE(gpu) << fmt_gpu_error(gpu.error());
    EXPECT_NE((*gpu)->adapter_name, "");
    expect_gradient(**gpu);
}

TEST(Device, SeveralWorkAtOnce) {
    std::vector<std::jthread> threads;
    for (int i = 0; i < 3; ++i)
        threads.emplace_back([] {
            auto gpu = create_stage_gpu();
            ASSERT_TRUE(gpu);
            for (int k = 0; k < 5; ++k) expect_gradient(**gpu);
        });
}

TEST(Device, ReportsWhatNobodyCaught) {
    std::atomic<int> errors = 0, losses = 0;
    // The counters are declared before the device, so they outlive it, and they are atomic because
    // the callbacks may come from any thread.
    GpuEvents events{[&](const std::string&) { ++losses; }, [&](const std::string&) { ++errors; }};
    auto gpu = create_stage_gpu(events);
    ASSERT_TRUE(gpu);
    // No GpuScope is open here, so the error reaches the callback. The pipeline is then built on
    // the failed module, which may raise further errors.
    create_fullscreen_pipeline(**gpu, "not a shader", "x", WGPUTextureFormat_RGBA8Unorm);
    EXPECT_GE(errors, 1);
    EXPECT_EQ(gpu_loss(**gpu), std::nullopt);

    wgpuDeviceForceLoss((*gpu)->device, WGPUDeviceLostReason_Unknown, "gone");
    EXPECT_EQ(losses, 1);
    EXPECT_NE(gpu_loss(**gpu).value_or("").find("gone"), std::string::npos);
    // Work on a lost device may fail or do nothing, but must never end the program.
    draw_gradient(**gpu, WGPUTextureFormat_RGBA8Unorm);
    EXPECT_TRUE(create_stage_gpu());
}

TEST(Device, EndsQuietly) {
    int losses = 0;
    {
        auto gpu = create_stage_gpu({[&](const std::string&) { ++losses; }, {}});
    }
    EXPECT_EQ(losses, 0);
}

TEST(Device, KnowsWhetherTheQueueIsEmpty) {
    auto gpu = create_stage_gpu();
    ASSERT_TRUE(gpu);
    EXPECT_TRUE(gpu_queue_empty(**gpu));
    static constexpr std::string_view slow = R"(
@group(0) @binding(0) var<uniform> turns: vec4u;
@fragment fn slow(@builtin(position) at: vec4f) -> @location(0) vec4f {
    var v = u32(at.x);
    for (var i = 0u; i < turns.x; i++) { v = pcg(v); }
    return vec4f(f32(v));
})";
    auto target = create_stage_texture(**gpu, "slow", 256, 256);
    auto pipeline = fullscreen_pipeline(**gpu, slow, "slow");
    ASSERT_TRUE(target && pipeline);
    GpuCommands commands(**gpu);
    // 256 * 256 pixels with 500 turns make 32,768,000 calls of `pcg`, each needing the result
    // before it, so the work outlasts the submit.
    const uint32_t turns[] = {500, 0, 0, 0};
    ASSERT_TRUE(run_fullscreen_pass(commands, **pipeline, *target, bytes_of(turns), {}));
    ASSERT_TRUE(commands.submit());
    EXPECT_FALSE(gpu_queue_empty(**gpu));
    while (!gpu_queue_empty(**gpu)) std::this_thread::yield();
}

}  // namespace
}  // namespace stage
