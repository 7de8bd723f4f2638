/*
 * Checks the source and all mattes before the compositor's executor combines them, so a bad matte
 * fails before any work is ordered.
 */
#include "stage-gpu/matte.h"

#include "stage-gpu/canvas/executor.h"
#include "stage-gpu/check.h"

namespace stage {
namespace {

Result<void, GpuResourceError> check_working(const Picture& picture) {
    // Only a texture that is already here can have the wrong format; other pictures pass.
    if (StageTexture texture = picture.texture_here())
        return check_texture_format_usage(*texture, WGPUTextureFormat_RGBA16Float);
    return {};
}

}  // namespace

Result<Picture, GpuResourceError> apply_track_mattes(const Compositor& compositor, const Picture& source,
                                                     std::span<const TrackMatte> mattes) {
    TRY(check_working(source));
    for (const TrackMatte& matte : mattes) {
        TRY(check_working(matte.picture));
        TRY(check_same_size(matte.picture.width(), matte.picture.height(), source.width(), source.height()));
    }
    // Without mattes the source is returned as it is, though its format has been checked.
    if (mattes.empty()) return source;
    return compositor.executor->mattes(compositor, source, mattes);
}

}  // namespace stage
