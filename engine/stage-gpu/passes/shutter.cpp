/*
 * Averages pictures of one size into a single one for motion blur. `average_pictures` checks the
 * samples and hands them to the compositor's executor; on the GPU, four samples go through one
 * draw that reads them together, and any other number is summed in a storage buffer and then
 * divided. That sum lives in a `ShutterAccumulator`, which has to be created, given one or more
 * samples and then averaged, after which it can be filled again. It stays in the pool between
 * frames, so its size is compared before it is used again.
 */
#include "stage-gpu/passes/shutter.h"

#include <algorithm>

#include "base/message.h"
#include "stage-gpu/canvas/executor.h"
#include "stage-gpu/check.h"
#include "stage-gpu/pool.h"
#include "stage-gpu/shaders/shutter_add.wgsl.h"
#include "stage-gpu/shaders/shutter_mean.wgsl.h"
#include "stage-gpu/shaders/temporal.wgsl.h"

namespace stage {
namespace {

using Invalid = GpuResourceError::Invalid;

constexpr uint32_t max_samples = 16;

std::string device_context(const StageGpu& gpu) {
    return fill("GPU {}", gpu.identity);
}

// No layout is given, so the pipeline derives one from the shader. That is why
// `add_shutter_sample` asks the pipeline for its bind group layout.
GpuHandle<WGPUComputePipeline> create_add_pipeline(StageGpu& gpu) {
    WGPUShaderSource source{.code = shaders::shutter_add};
    WGPULabelled label{&source.chain, "add sample"};
    GpuHandle module(wgpuDeviceCreateShaderModule(gpu.device, &label));
    WGPUComputePipelineDescriptor descriptor{
        .label = "add sample", .module = module, .entryPoint = "add_sample"};
    return GpuHandle(wgpuDeviceCreateComputePipeline(gpu.device, &descriptor));
}

}  // namespace

// Size and representation come from the first sample and the others aren't compared with it here;
// `average_pictures` does that beforehand.
Result<Picture, GpuResourceError> run_temporal_average(StageGpu& gpu, std::span<const Picture, 4> samples) {
    GpuCommands commands(gpu);
    std::array<StageTexture, 4> from;
    for (size_t i = 0; i < 4; ++i) from[i] = TRY(samples[i].texture(gpu));
    StageTexture mean = TRY(draw_texture(
        commands, {"stage mean", shaders::temporal, "average", samples[0].width(), samples[0].height()}, {},
        {from[0], from[1], from[2], from[3]}));
    TRY(commands.submit());
    return Picture(mean, samples[0].representation());
}

Result<ShutterAccumulator, GpuResourceError> create_shutter_accumulator(StageGpu& gpu, uint32_t width,
                                                                        uint32_t height) {
    TRY(check_canvas_size(gpu, width, height));
    // Four 32-bit floats for each pixel: 1920 × 1080 takes 33,177,600 bytes. The product is made
    // in 64 bits, so large canvases don't overflow before the limit is checked.
    const uint64_t bytes = uint64_t(width) * height * 16;
    const uint64_t limit = std::min(gpu.limits.maxStorageBufferBindingSize, gpu.limits.maxBufferSize);
    if (bytes > limit)
        return fail(Invalid{fill("셔터 누적에 {}바이트가 필요한데 장치 한도는 {}바이트다", bytes, limit)});
    // Covers both the buffer and the pipeline, whose faults surface only when the scope is closed.
    // The accumulator must not be handed out before that.
    GpuScope scope(gpu);
    WGPUBufferDescriptor descriptor{.label = "shutter sum", .usage = WGPUBufferUsage_Storage, .size = bytes};
    ShutterAccumulator made{.width = width, .height = height};
    made.sum = {GpuHandle(wgpuDeviceCreateBuffer(gpu.device, &descriptor)), 0, bytes};
    made.add = create_add_pipeline(gpu);
    if (auto fault = scope.close()) return fail(gpu_scope_error(device_context(gpu), *fault));
    return made;
}

Result<void, GpuResourceError> add_shutter_sample(StageGpu& gpu, ShutterAccumulator& accumulator,
                                                  const Picture& sample) {
    TRY(check_working(sample));
    if (sample.width() != accumulator.width || sample.height() != accumulator.height)
        return fail(Invalid{fill("셔터 표본 크기 {}×{}가 누적기 크기 {}×{}와 다르다", sample.width(),
                                 sample.height(), accumulator.width, accumulator.height)});
    if (accumulator.count >= max_samples)
        return fail(
            Invalid{fill("셔터 표본은 최대 {}개다. 이미 {}개를 받았다", max_samples, accumulator.count)});

    GpuCommands commands(gpu);
    GpuHandle layout(wgpuComputePipelineGetBindGroupLayout(accumulator.add, 0));
    // The shader gets the number of samples before this one, so 0 for the first. Nothing here
    // clears the buffer between averages; the count is all that tells the shader a new sum begins.
    const auto count = TRY(commands.parameters(bytes_of(accumulator.count)));
    const auto texture = TRY(sample.texture(gpu));
    const GpuBinding bindings[] = {count, texture, accumulator.sum};
    GpuHandle group = TRY(create_bind_group(commands, layout, bindings));
    WGPUComputePassDescriptor descriptor{.label = "add sample"};
    GpuHandle pass(wgpuCommandEncoderBeginComputePass(commands.encoder, &descriptor));
    wgpuComputePassEncoderSetPipeline(pass, accumulator.add);
    wgpuComputePassEncoderSetBindGroup(pass, 0, group, 0, nullptr);
    // Rounds up to whole groups of 8 pixels: a width of 1921 takes 241 groups, where plain
    // division would give 240 and miss the last column.
    wgpuComputePassEncoderDispatchWorkgroups(pass, (accumulator.width + 7) / 8, (accumulator.height + 7) / 8,
                                             1);
    wgpuComputePassEncoderEnd(pass);
    TRY(commands.submit());
    accumulator.representation = sample.representation();
    // Counted only once the work is submitted, so that a sample that failed earlier doesn't weigh
    // in the mean.
    ++accumulator.count;
    return {};
}

Result<Picture, GpuResourceError> average_shutter_samples(StageGpu& gpu, ShutterAccumulator& accumulator) {
    // Without samples there is nothing to divide by.
    if (accumulator.count == 0) return fail(Invalid{"평균을 낼 셔터 표본이 0개다"});
    GpuCommands commands(gpu);
    const float block[] = {float(accumulator.width), float(accumulator.count), 0, 0};
    StageTexture mean = TRY(draw_texture(
        commands, {"average", shaders::shutter_mean, "mean", accumulator.width, accumulator.height},
        bytes_of(block), {accumulator.sum}));
    TRY(commands.submit());
    // Starts a new sum. After an error above, the count still stands and the mean can be asked for
    // again.
    accumulator.count = 0;
    return Picture(mean, accumulator.representation);
}

// Needs at least one sample, because the size is taken from the first. More than 16 are refused by
// `add_shutter_sample` when the seventeenth arrives, and the accumulator is then dropped rather
// than put back.
CanvasExecutor::Made average_on_gpu(const Compositor& compositor, std::span<const Picture> samples) {
    StageGpu& gpu = *compositor.gpu;
    if (samples.size() == 4) return run_temporal_average(gpu, samples.first<4>());
    const uint32_t width = samples.front().width(), height = samples.front().height();
    // Taken out of the pool, so that it is kept for the next frame only if there is no error.
    std::shared_ptr<ShutterAccumulator> sum = std::exchange(gpu.pool->shutter, nullptr);
    if (!sum || sum->width != width || sum->height != height)
        sum = std::make_shared<ShutterAccumulator>(TRY(create_shutter_accumulator(gpu, width, height)));
    for (const Picture& sample : samples) TRY(add_shutter_sample(gpu, *sum, sample));
    Picture mean = TRY(average_shutter_samples(gpu, *sum));
    gpu.pool->shutter = std::move(sum);
    return mean;
}

Result<Picture, GpuResourceError> average_pictures(const Compositor& compositor,
                                                   std::span<const Picture> samples) {
    for (const Picture& sample : samples) {
        TRY(check_working(sample));
        TRY(check_same_size(sample.width(), sample.height(), samples[0].width(), samples[0].height()));
    }
    // The executor decides where the work is done; the checks above hold for either way.
    return compositor.executor->average(compositor, samples);
}

}  // namespace stage
