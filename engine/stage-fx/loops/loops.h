// Passes that also exist as loops over pixels in memory, since a software driver takes ten times as long for
// them. Both give the same texels.
#pragma once

#include <cstdint>

#include "stage-core/pixels.h"

namespace stage {

// Half floats, in rows without padding.
struct LoopInput {
    const uint16_t* texels = nullptr;
    PixelRect rect;
};

// Everything that the pass's shader would read.
struct LoopPass {
    PixelRect target;
    LoopInput inputs[4] = {};
    const void* params = nullptr;
    const float* weights = nullptr;

    template <class Block>
    const Block& block() const {
        return *static_cast<const Block*>(params);
    }
};

// Draws `count` rows of the target, beginning at row y of the grid.
using PassLoop = void (*)(const LoopPass&, int64_t y, uint32_t count, uint16_t* to);

// The loops for one instruction set, named after the entry points of the shaders.
struct PassLoops {
    PassLoop pad, reduce, enlarge, convolve;
    PassLoop shadow, glow_source, glow_mix, outer_glow, inner_style;
    PassLoop block_bounds, wide_bounds, morph;
    PassLoop backdrop_blur, channel_blur, cross_blur, mix_levels, unsharp_mask;
    PassLoop bevel_shade, bevel_apply;
    PassLoop curve, image_adjust, to_layer, liquid_gradient;
    PassLoop line, affine, rays_source, rays_outward, rays_mix, bilateral;
    PassLoop sharpen, light_sweep, noise, texture, average, expand_blocks, wave_warp, wave_refraction;
};
const PassLoops& pass_loops();

}  // namespace stage
