/*
 * Checks a picture's format, then leaves the encoding to the compositor's executor.
 */
#include "stage-gpu/encode.h"

#include "stage-gpu/canvas/executor.h"

namespace stage {

Result<Picture, GpuResourceError> encode_output_texture(const Compositor& compositor, const Picture& source,
                                                bool straight, bool dither, uint32_t seed) {
    // A picture that has no texture here passes unchecked.
    if (StageTexture texture = source.texture_here())
        TRY(check_texture_format_usage(*texture, WGPUTextureFormat_RGBA16Float));
    // The switches become numbers: straight gives 0, otherwise 1; dither gives 1.
    return compositor.executor->encode(compositor, source,
                                       {straight ? 0.f : 1.f, dither ? 1.f : 0.f, seed, compositor.gamma});
}

}  // namespace stage
