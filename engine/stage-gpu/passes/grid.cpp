/*
 * Records one pass that resamples a texture; submitting is left to the caller.
 */
#include "stage-gpu/passes/grid.h"

#include "stage-gpu/shaders/grid.wgsl.h"

namespace stage {

Result<StageTexture, GpuResourceError> place_on_grid(GpuCommands& commands, const StageTexture& source,
                                                     uint32_t width, uint32_t height,
                                                     const GridPlacement& placement) {
    // The struct is copied to the shader as raw bytes, so a changed field must be matched there as
    // well.
    static_assert(sizeof placement == 48);
    TRY(check_texture_format_usage(*source, WGPUTextureFormat_RGBA16Float));
    return draw_texture(commands, {"grid", shaders::grid, "grid", width, height}, bytes_of(placement),
                        {source});
}

}  // namespace stage
