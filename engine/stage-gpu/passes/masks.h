// Path masks. Each is a map of coverage that is softened and combined with the masks before it. The
// result cuts the layer. These passes are only recorded, so that a single submission can hold all of them.
#pragma once

#include "stage-gpu/fullscreen.h"

namespace stage {

// A map is either a texture with one channel (R16Float) or a painted picture, of which only alpha is used.
// All textures for a layer have the same size.

// Blurs along one axis by `feather` pixels, from 0 to 512. `widths` scales the feather of each texel: red for
// x, green for y. Feathers below about a pixel change nothing.
Result<StageTexture, GpuResourceError> feather_mask(GpuCommands& commands, const StageTexture& mask,
                                                    bool vertical, float feather,
                                                    const StageTexture& widths = nullptr);

enum class MaskCombine : uint32_t { Add, Subtract, Intersect, Lighten, Darken, Difference };
// `so_far` is the result of earlier masks, or null for the first one.
Result<StageTexture, GpuResourceError> combine_mask(GpuCommands& commands, const StageTexture& mask,
                                                    const StageTexture& so_far, MaskCombine mode,
                                                    float opacity, bool inverted);

// Multiplies the layer, in the working format, by the coverage.
Result<StageTexture, GpuResourceError> apply_mask(GpuCommands& commands, const StageTexture& layer,
                                                  const StageTexture& mask);

}  // namespace stage
