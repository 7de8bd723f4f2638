// A layer's silhouette, which is the basis of shadows, inner glows and bevels. Only alpha is used.
#pragma once

#include "stage-fx/shared/blur.h"

namespace stage {

struct Softening {
    double spread = 0;  // how many texels the silhouette grows first; it shrinks if negative
    float gain = 1;     // for alpha, applied before everything else
    BlurKernel kernel = BlurKernel::Gaussian;
    double size = 0;  // of the blur
    // Errors if the result would be too large.
    std::string_view spread_error = "모양 사각형이 너무 크다";
    std::string_view blur_error = "흐림 사각형이 너무 크다";
};

// The area covered by the soft silhouette.
Result<PixelRect, EffectError> softened_rect(const PixelRect& layer, const Softening& softening);
// How far soften_silhouette reads around its target at most.
double softening_reads(const Softening& softening, Point offset = {});
// Draws as much as `target` will read if the silhouette is moved by `offset`. Reading between texels needs
// one more.
Result<PassImage, EffectError> soften_silhouette(PassContext& run, const PassImage& layer,
                                                 const Softening& softening, const PixelRect& target,
                                                 Point offset = {});

// "distance" in the direction "direction", on the grid. 0° is up and 90° is right.
Point read_offset(const EffectParams& params, double scale);

// Returns alpha in all four channels, multiplied by `gain` and grown by a distance in texels, or shrunk if it
// is negative. `all` is the whole area that it covers, and `seen` the part to draw.
Result<PassImage, EffectError> morph_silhouette(PassContext& run, const PassImage& layer,
                                                const PixelRect& all, const PixelRect& seen, double distance,
                                                float gain);

}  // namespace stage
