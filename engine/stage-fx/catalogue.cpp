#include <algorithm>

#include "stage-fx/effects/effects.h"

namespace stage {

const BuiltinEffect* find_builtin_effect(std::string_view kind) {
    static constexpr const BuiltinEffect* catalogue[] = {
        &backdrop_blur_effect,  &bevel_emboss_effect,    &bilateral_blur_effect,
        &blended_shadow_effect, &box_blur_effect,        &brightness_contrast_effect,
        &channel_blur_effect,   &cross_blur_effect,      &directional_blur_effect,
        &drop_shadow_effect,    &gaussian_blur_effect,   &glow_effect,
        &image_adjust_effect,   &inner_glow_effect,      &inner_shadow_effect,
        &light_rays_effect,     &light_sweep_effect,     &mosaic_effect,
        &noise_effect,          &outer_glow_effect,      &progressive_blur_effect,
        &radial_blur_effect,    &sharpen_effect,         &texture_effect,
        &unsharp_mask_effect,   &wave_refraction_effect, &wave_warp_effect,
    };
    const auto at = std::ranges::find(catalogue, kind, &BuiltinEffect::kind);
    return at == std::end(catalogue) ? nullptr : *at;
}

}  // namespace stage
