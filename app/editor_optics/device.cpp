/*
 * Runs the optics shader for one frame at a time. Each added picture is uploaded and drawn
 * together with the sum so far into a new sum, and finishing draws the glow levels from that sum,
 * combines them with it and reads the bytes back. The public calls take the lock and turn GPU
 * errors into one text, while the private ones do the work and expect the lock to be held.
 */
#include "editor_optics/device.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "editor_optics/shaders/optics.wgsl.h"
#include "stage-gpu/fullscreen.h"
#include "stage-gpu/upload.h"

namespace app {

using namespace stage;

namespace {

// Parameters of the shader, in its layout.
struct Block {
    // Twelve values of four bytes leave no gaps, so the block goes to the shader as it lies in
    // memory. Order and types must change in both places together.
    float threshold = -1, sigma = 1, bloom = 0, lens = 0, fringe = 0, overscan = 1, grain = 0, dither = 0;
    uint32_t seed = 0;
    float samples = 1, across = 0, down = 0;
};

// The float format is the default because sums of several pictures exceed 1, which a format with 8
// bits would cut off.
Result<StageTexture, GpuResourceError> draw(GpuCommands& commands, std::string_view entry, FrameSize size,
                                            const Block& block, std::initializer_list<GpuBinding> from,
                                            WGPUTextureFormat format = WGPUTextureFormat_RGBA32Float) {
    return draw_texture(commands, {entry, shaders::optics, entry, size.width, size.height, format},
                        bytes_of(block), from);
}

// Blurred bright areas, each level half as large as the one before.
using Glow = std::array<StageTexture, 4>;
Result<Glow, GpuResourceError> draw_glow(GpuCommands& commands, StageTexture from, Block block) {
    Glow levels;
    for (StageTexture& level : levels) {
        // Rounding up keeps a side of 1 at 1, so no level is empty. A height of 135 becomes 68.
        const FrameSize size = {(from->width + 1) / 2, (from->height + 1) / 2};
        // The two fields serve both passes: here they carry the size of the level, and below the
        // direction of the blur.
        block.across = float(size.width), block.down = float(size.height);
        level = TRY(draw(commands, "shrink_glow", size, block, {from}));
        block.across = 1, block.down = 0;
        level = TRY(draw(commands, "blur_glow", size, block, {level}));
        block.across = 0, block.down = 1;
        level = TRY(draw(commands, "blur_glow", size, block, {level}));
        from = level;
        // Only the first level reads the raw sum, so only it needs the threshold and the number of
        // pictures.
        block.threshold = -1, block.samples = 1;
    }
    return levels;
}

// The glow's width stays between 0.5 and 5.5. Overscan never exceeds 1: lens and aberration of 1
// give 1 / 1.398, about 0.72, and a negative lens that outweighs the fringe gives 1.
Block block_of(const OpticsParams& params, uint32_t samples) {
    const float lens = 0.38f * params.lens, fringe = 0.018f * params.aberration;
    return {.threshold = params.threshold,
            .sigma = std::clamp(2 * params.radius, 0.5f, 5.5f),
            .bloom = params.bloom,
            .lens = lens,
            .fringe = fringe,
            .overscan = 1 / std::max(1 + lens + fringe, 1.f),
            .grain = params.grain,
            .dither = params.dither ? 1.f : 0.f,
            .seed = params.seed,
            .samples = float(samples)};
}

}  // namespace

std::shared_ptr<OpticsDevice> OpticsDevice::find() {
    // The card is looked for once per process. If it is lost later, each further call returns
    // nothing, as no new search is made.
    static const std::shared_ptr<OpticsDevice> device = [] {
        const auto gpu = create_stage_gpu();
        return gpu && !(*gpu)->software ? std::make_shared<OpticsDevice>(*gpu) : nullptr;
    }();
    return device && !gpu_loss(*device->gpu_) ? device : nullptr;
}

OpticsResult OpticsDevice::add(Sum& sum, FrameSize size, const uint8_t* pixels) {
    std::lock_guard guard(lock_);
    return add_moment(sum, size, pixels) ? OpticsResult() : fail(std::string(optics_lost));
}

OpticsResult OpticsDevice::finish(const Sum& sum, FrameSize size, uint8_t* pixels,
                                  const OpticsParams& params) {
    std::lock_guard guard(lock_);
    return finish_frame(sum, size, pixels, params) ? OpticsResult() : fail(std::string(optics_lost));
}

OpticsDevice::Done OpticsDevice::add_moment(Sum& sum, FrameSize size, const uint8_t* pixels) {
    // The bytes start with blue, so the shader finds blue in the red channel of this texture.
    const StageTexture captured =
        TRY(create_stage_texture(*gpu_, "captured", size.width, size.height, WGPUTextureFormat_RGBA8Unorm));
    write_texture(*gpu_, *captured, pixels);
    GpuCommands commands(*gpu_);
    // A pass can't read the texture it draws to, so each picture makes a new sum from the old one.
    sum.light = sum.light ? TRY(draw(commands, "add_moment", size, {}, {captured, sum.light}))
                          : TRY(draw(commands, "begin_frame", size, {}, {captured}));
    ++sum.count;
    return commands.submit();
}

OpticsDevice::Done OpticsDevice::finish_frame(const Sum& sum, FrameSize size, uint8_t* pixels,
                                              const OpticsParams& params) {
    const Block block = block_of(params, sum.count);
    GpuCommands commands(*gpu_);
    Glow glow;
    // The last pass binds four glow textures even without bloom, so the sum fills their places.
    glow.fill(sum.light);
    if (params.bloom > 0) glow = TRY(draw_glow(commands, sum.light, block));
    const StageTexture finished =
        TRY(draw(commands, "finish_frame", size, block, {sum.light, glow[0], glow[1], glow[2], glow[3]},
                 WGPUTextureFormat_RGBA8Unorm));
    // The drawing must be submitted before its result can be read back.
    TRY(commands.submit());
    // The readback buffer is kept between frames and made again only when the size changes. The
    // lock protects it.
    if (!readback_ || readback_->width != size.width || readback_->height != size.height)
        readback_ = TRY(create_pixel_readback(*gpu_, size.width, size.height));
    std::vector<uint8_t> bytes;
    TRY(read_texture_pixels(*gpu_, *readback_, *finished, {}, bytes));
    std::ranges::copy(bytes, pixels);
    age_gpu_pool(*gpu_);
    return {};
}

}  // namespace app
