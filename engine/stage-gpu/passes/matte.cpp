/*
 * Checks the formats and sizes of the source and the mattes, then hands the cutting to the
 * compositor's executor. The checks come first, so an unfit source is refused even without mattes.
 */
#include "stage-gpu/passes/matte.h"

#include "stage-gpu/canvas/executor.h"
#include "stage-gpu/check.h"

namespace stage {
Result<Picture, GpuResourceError> apply_track_mattes(const Compositor& compositor, const Picture& source,
                                                     std::span<const TrackMatte> mattes) {
    TRY(check_working(source));
    for (const TrackMatte& matte : mattes) {
        TRY(check_working(matte.picture));
        TRY(check_same_size(matte.picture.width(), matte.picture.height(), source.width(), source.height()));
    }
    if (mattes.empty()) return source;
    return compositor.executor->mattes(compositor, source, mattes);
}

}  // namespace stage
