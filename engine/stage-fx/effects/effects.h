// The effects of the catalogue, one source file each or one for two that are alike.
#pragma once

#include "stage-fx/effect.h"

namespace stage {

extern const BuiltinEffect backdrop_blur_effect;
extern const BuiltinEffect bevel_emboss_effect;
extern const BuiltinEffect bilateral_blur_effect;
extern const BuiltinEffect blended_shadow_effect;
extern const BuiltinEffect box_blur_effect;
extern const BuiltinEffect brightness_contrast_effect;
extern const BuiltinEffect channel_blur_effect;
extern const BuiltinEffect cross_blur_effect;
extern const BuiltinEffect directional_blur_effect;
extern const BuiltinEffect drop_shadow_effect;
extern const BuiltinEffect gaussian_blur_effect;
extern const BuiltinEffect glow_effect;
extern const BuiltinEffect image_adjust_effect;
extern const BuiltinEffect inner_glow_effect;
extern const BuiltinEffect inner_shadow_effect;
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
