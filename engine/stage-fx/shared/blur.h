// Blurs of any size, which most effects are based on.
#pragma once

#include "stage-fx/effect.h"

namespace stage {

// The size of a Gaussian blur is its standard deviation; the size of a tent is half the width of its base.
enum class BlurKernel : uint8_t { Gaussian, Tent };

// How many texels a blur of this size extends a picture on each side.
double blur_reach(BlurKernel kernel, double size);

// The weight of the centre, followed by those on one side.
std::vector<float> build_blur_kernel(BlurKernel kernel, double size);

// How often a grid must be halved until a blur of this size is at most `longest` on it.
int count_halvings(double size, double longest);

// How much blurring remains on a grid reduced by `factor`, since reducing and enlarging also blur.
double residual_blur_radius(BlurKernel kernel, double size, double factor);

// Returns the blurred picture for exactly `target`. Wide blurs work on a reduced grid, so that no pass reads
// more than about fifty texels for each texel that it writes.
Result<PassImage, EffectError> blur_region(PassContext& run, const PassImage& source, const PixelRect& target,
                                           BlurKernel kernel, EdgeRule edge, double size_x, double size_y);

// For a single axis: `factor` is how much the grid is reduced, and the weights (see build_blur_kernel) are
// for the remaining blur. If there are no weights, nothing remains.
struct AxisBlur {
    int32_t factor = 1;
    std::vector<float> weights = {};
};
// The same with other kernels.
Result<PassImage, EffectError> blur_with(PassContext& run, const PassImage& source, const PixelRect& target,
                                         EdgeRule edge, AxisBlur x, AxisBlur y);

// How far blur_region and blur_with read around their target at most.
double blur_reads_around(BlurKernel kernel, double size);
double blur_reads_around(const AxisBlur& blur);

// The part of the source that blur_region reads; the rest makes no difference. It always has at least one
// texel, since the pass that makes the source needs one.
PixelRect blur_reads(const PixelRect& source, const PixelRect& target, BlurKernel kernel, EdgeRule edge,
                     double size_x, double size_y);

// A single pass along x (axis 0) or y (axis 1).
Result<PassImage, EffectError> convolve_axis(PassContext& run, const PassImage& source,
                                             const PixelRect& target, uint32_t axis,
                                             std::vector<float> weights, EdgeRule edge);

// The same texels for another rectangle.
Result<PassImage, EffectError> pad_region(PassContext& run, const PassImage& source, const PixelRect& target,
                                          EdgeRule edge);

// Returns a grid in which each texel is the average of factor_x by factor_y others. Texel (0, 0) begins at
// (0, 0) of the finer grid, so a picture is always reduced in the same way, whichever part of it is visible.
// `target` is on the reduced grid.
Result<PassImage, EffectError> reduce_region(PassContext& run, const PassImage& source,
                                             const PixelRect& target, int32_t factor_x, int32_t factor_y,
                                             EdgeRule edge);
Result<PassImage, EffectError> enlarge_region(PassContext& run, const PassImage& source,
                                              const PixelRect& target, int32_t factor_x, int32_t factor_y);

// Records one of the shared operations in shaders/ops.wgsl.
Result<PassImage, EffectError> record_ops_pass(PassContext& run, const PixelRect& target,
                                               std::string_view entry, std::vector<PassImage> inputs,
                                               const OpsParams& params, std::vector<float> weights = {},
                                               PassLoop PassLoops::*loop = nullptr);

}  // namespace stage
