// The effects of the catalogue. Each has a row here and a source file of its own, unless two are nearly the
// same.
#pragma once

#include "stage-fx/effect.h"

#define STAGE_EFFECTS           \
    EFFECT(backdrop_blur)       \
    EFFECT(bevel_emboss)        \
    EFFECT(bilateral_blur)      \
    EFFECT(blended_shadow)      \
    EFFECT(box_blur)            \
    EFFECT(brightness_contrast) \
    EFFECT(channel_blur)        \
    EFFECT(cross_blur)          \
    EFFECT(directional_blur)    \
    EFFECT(drop_shadow)         \
    EFFECT(gaussian_blur)       \
    EFFECT(glow)                \
    EFFECT(image_adjust)        \
    EFFECT(inner_glow)          \
    EFFECT(inner_shadow)        \
    EFFECT(light_rays)          \
    EFFECT(light_sweep)         \
    EFFECT(mosaic)              \
    EFFECT(noise)               \
    EFFECT(outer_glow)          \
    EFFECT(progressive_blur)    \
    EFFECT(radial_blur)         \
    EFFECT(sharpen)             \
    EFFECT(texture)             \
    EFFECT(unsharp_mask)        \
    EFFECT(wave_refraction)     \
    EFFECT(wave_warp)

namespace stage {

#define EFFECT(kind) extern const BuiltinEffect kind##_effect;
STAGE_EFFECTS
#undef EFFECT

}  // namespace stage
