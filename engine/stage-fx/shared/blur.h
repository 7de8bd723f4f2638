// Blurs of any size, from which most effects are made.
#pragma once

#include "stage-fx/effect.h"

namespace stage {

// The size of a Gaussian blur is its standard deviation, that of a tent half the width of its foot.
enum class BlurKernel : uint8_t { Gaussian, Tent };

// How many texels a blur of that size spreads a picture to each side.
double blur_reach(BlurKernel kernel, double size);

// The centre's weight, then those to one side.
std::vector<float> build_blur_kernel(BlurKernel kernel, double size);

// How often a grid is halved until a blur of that size is at most `longest` on it.
int count_halvings(double size, double longest);

// What is left to blur on a grid that was reduced by `factor`, since reducing and enlarging blur too.
double residual_blur_radius(BlurKernel kernel, double size, double factor);

// The picture, blurred, over exactly `target`. Wide blurs work on a reduced grid, so no pass reads more than
// some fifty texels for each of its own.
Result<PassImage, EffectError> blur_region(PassContext& run, const PassImage& source, const PixelRect& target,
                                           BlurKernel kernel, EdgeRule edge, double size_x, double size_y);

// Along one axis: the grid is reduced by `factor`, and these weights (see build_blur_kernel) are for what is
// left. None: nothing to blur.
struct AxisBlur {
    int32_t factor = 1;
    std::vector<float> weights = {};
};
// The same with other kernels.
Result<PassImage, EffectError> blur_with(PassContext& run, const PassImage& source, const PixelRect& target,
                                         EdgeRule edge, AxisBlur x, AxisBlur y);

// How far around its target blur_region and blur_with read at most.
double blur_reads_around(BlurKernel kernel, double size);
double blur_reads_around(const AxisBlur& blur);

// The part of the source that blur_region reads: without the rest the picture gives the same blur. It has at
// least one texel, as a pass that makes the source needs.
PixelRect blur_reads(const PixelRect& source, const PixelRect& target, BlurKernel kernel, EdgeRule edge,
                     double size_x, double size_y);

// One pass along x (axis 0) or y (axis 1).
Result<PassImage, EffectError> convolve_axis(PassContext& run, const PassImage& source,
                                             const PixelRect& target, uint32_t axis,
                                             std::vector<float> weights, EdgeRule edge);

// The same texels over another rectangle.
Result<PassImage, EffectError> pad_region(PassContext& run, const PassImage& source, const PixelRect& target,
                                          EdgeRule edge);

// A grid whose texels are the means of factor_x by factor_y others. Texel (0, 0) begins at (0, 0) of the
// finer grid, so a picture is reduced alike whatever part of it is seen. `target` lies on the reduced grid.
Result<PassImage, EffectError> reduce_region(PassContext& run, const PassImage& source,
                                             const PixelRect& target, int32_t factor_x, int32_t factor_y,
                                             EdgeRule edge);
Result<PassImage, EffectError> enlarge_region(PassContext& run, const PassImage& source,
                                              const PixelRect& target, int32_t factor_x, int32_t factor_y);

// One of the shared operations in shaders/ops.wgsl.
Result<PassImage, EffectError> record_ops_pass(PassContext& run, const PixelRect& target,
                                               std::string_view entry, std::vector<PassImage> inputs,
                                               const OpsParams& params, std::vector<float> weights = {},
                                               PassLoop PassLoops::*loop = nullptr);

}  // namespace stage
