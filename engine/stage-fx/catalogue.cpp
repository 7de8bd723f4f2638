#include <algorithm>

#include "stage-fx/effects/effects.h"

namespace stage {

const BuiltinEffect* find_builtin_effect(std::string_view kind) {
    static constexpr const BuiltinEffect* catalogue[] = {
        &gaussian_blur_effect, &light_rays_effect, &light_sweep_effect,      &mosaic_effect,
        &noise_effect,         &outer_glow_effect, &progressive_blur_effect, &radial_blur_effect,
        &sharpen_effect,       &texture_effect,    &unsharp_mask_effect,     &wave_refraction_effect,
        &wave_warp_effect,
    };
    const auto at = std::ranges::find(catalogue, kind, &BuiltinEffect::kind);
    return at == std::end(catalogue) ? nullptr : *at;
}

}  // namespace stage
