// A layer's silhouette, from which its shadows, inner glows and bevels are made. Only its alpha counts.
#pragma once

#include "stage-fx/shared/blur.h"

namespace stage {

struct Softening {
    double spread = 0;  // texels by which the silhouette grows first; by a negative one it shrinks
    float gain = 1;     // of its alpha, before all else
    BlurKernel kernel = BlurKernel::Gaussian;
    double size = 0;  // of the blur
    // The errors where there is no room for it.
    std::string_view spread_error = "모양 사각형이 너무 크다";
    std::string_view blur_error = "흐림 사각형이 너무 크다";
};

// What the soft silhouette covers.
Result<PixelRect, EffectError> softened_rect(const PixelRect& layer, const Softening& softening);
// How far around its target soften_silhouette reads the layer at most.
double softening_reads(const Softening& softening, Point offset = {});
// Drawn as far as `target` will read it when it appears moved by `offset`: between texels, and one further.
Result<PassImage, EffectError> soften_silhouette(PassContext& run, const PassImage& layer,
                                                 const Softening& softening, const PixelRect& target,
                                                 Point offset = {});

// "distance" in "direction", on the grid: 0° is up and 90° to the right.
Point read_offset(const EffectParams& params, double scale);

// The alpha, times `gain`, grown by a distance in texels or shrunk by a negative one, in all four channels.
// `all` is as far as it reaches, `seen` the part that is drawn.
Result<PassImage, EffectError> morph_silhouette(PassContext& run, const PassImage& layer,
                                                const PixelRect& all, const PixelRect& seen, double distance,
                                                float gain);

}  // namespace stage
