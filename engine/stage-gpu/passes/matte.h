// Pictures cut out by the coverage of others.
#pragma once

#include "stage-core/names.h"
#include "stage-gpu/canvas/compositor.h"

namespace stage {

struct TrackMatte {
    Picture picture;
    MatteMode mode = MatteMode::Alpha;
};

// Multiplies the source by every matte in turn. All are in the working format and of one size.
Result<Picture, GpuResourceError> apply_track_mattes(const Compositor& compositor, const Picture& source,
                                                     std::span<const TrackMatte> mattes);

}  // namespace stage
