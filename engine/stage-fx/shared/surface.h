// Filters that treat a layer as a surface.
#pragma once

#include "stage-fx/runtime.h"

namespace stage {

struct InvertFilter {
    float strength = 1;  // 0 to 1
};
struct GlassFilter {
    double radius = 0;     // of the blur behind the glass, in texels, up to 3000
    float depth = 1;       // of the bent edge, from 0.001 to 8192 texels
    float refraction = 0;  // 0 to 1, like everything below without a range of its own
    float dispersion = 0;
    float light[2] = {0, -1};  // direction, each from -1 to 1
    float intensity = 0;
    float splay = 0;
    float gain = 1;  // for the layer's alpha, from 1 to 1000
};
using SurfaceFilter = std::variant<InvertFilter, GlassFilter>;

// Glass needs the picture behind the layer, within the layer's own rectangle.
bool wants_backdrop(const SurfaceFilter& filter);
Result<EffectTexture, EffectError> run_surface_filter(EffectRuntime& runtime, const SurfaceFilter& filter,
                                                      const EffectTexture& input,
                                                      const std::optional<EffectTexture>& backdrop,
                                                      const EffectContext& context);

// For each texel inside the layer's shape, finds the direction to the nearest one outside, at least up to
// `reach` texels away.
Result<PassImage, EffectError> build_glass_distance_field(PassContext& run, const PassImage& input,
                                                          float reach, float gain);

}  // namespace stage
