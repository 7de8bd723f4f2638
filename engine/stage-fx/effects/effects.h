// The effects of the catalogue, one source file each.
#pragma once

#include "stage-fx/effect.h"

namespace stage {

extern const BuiltinEffect gaussian_blur_effect;
extern const BuiltinEffect light_rays_effect;
extern const BuiltinEffect light_sweep_effect;
extern const BuiltinEffect mosaic_effect;
extern const BuiltinEffect noise_effect;
extern const BuiltinEffect outer_glow_effect;
extern const BuiltinEffect progressive_blur_effect;
extern const BuiltinEffect radial_blur_effect;
extern const BuiltinEffect sharpen_effect;
extern const BuiltinEffect texture_effect;
extern const BuiltinEffect unsharp_mask_effect;
extern const BuiltinEffect wave_refraction_effect;
extern const BuiltinEffect wave_warp_effect;

}  // namespace stage
