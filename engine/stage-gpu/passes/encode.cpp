/*
 * Checks the source and has the compositor's executor encode it, passing the two switches as 0 or
 * 1 along with the seed and the compositor's gamma.
 */
#include "stage-gpu/passes/encode.h"

#include "stage-gpu/canvas/executor.h"

namespace stage {

Result<Picture, GpuResourceError> encode_output_texture(const Compositor& compositor, const Picture& source,
                                                        bool straight, bool dither, uint32_t seed) {
    TRY(check_working(source));
    return compositor.executor->encode(compositor, source,
                                       {straight ? 0.f : 1.f, dither ? 1.f : 0.f, seed, compositor.gamma});
}

}  // namespace stage
