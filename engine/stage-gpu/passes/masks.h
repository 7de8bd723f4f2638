// Path masks: each is a coverage map, grown, softened and combined with those before it; the result cuts the
// layer. The passes only record: one submission can hold a whole stage.
#pragma once

#include "stage-gpu/fullscreen.h"

namespace stage {

// A map is a texture of one channel (R16Float), or a painted picture whose alpha counts. All textures of a
// stage have the same size.

enum class MaskFilter : uint32_t { Mix = 0, Dilate = 2, Erode = 3 };
struct MaskStep {
    int32_t x = 0, y = 0;
};
// The largest or smallest of each texel and its two neighbours at the step.
Result<StageTexture, GpuResourceError> spread_mask(GpuCommands& commands, const StageTexture& mask,
                                                   MaskFilter filter, MaskStep step);
// From `mask` towards `other` by `amount`.
Result<StageTexture, GpuResourceError> mix_masks(GpuCommands& commands, const StageTexture& mask,
                                                 const StageTexture& other, float amount);

// A blur along one axis by `feather` pixels, 0 to 512. `widths` scales it for each texel: red along x, green
// along y. Feathers below a pixel or so change nothing.
Result<StageTexture, GpuResourceError> feather_mask(GpuCommands& commands, const StageTexture& mask,
                                                    bool vertical, float feather,
                                                    const StageTexture& widths = nullptr);

enum class MaskCombine : uint32_t { Add, Subtract, Intersect, Lighten, Darken, Difference };
// `so_far` is what the masks before have made, or null for the first one.
Result<StageTexture, GpuResourceError> combine_mask(GpuCommands& commands, const StageTexture& mask,
                                                    const StageTexture& so_far, MaskCombine mode,
                                                    float opacity, bool inverted);

// The layer, in the working format, multiplied by the coverage.
Result<StageTexture, GpuResourceError> apply_mask(GpuCommands& commands, const StageTexture& layer,
                                                  const StageTexture& mask);

}  // namespace stage
