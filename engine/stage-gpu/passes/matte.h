// Cuts pictures with the coverage of others.
#pragma once

#include "stage-core/names.h"
#include "stage-gpu/canvas/compositor.h"

namespace stage {

struct TrackMatte {
    Picture picture;
    MatteMode mode = MatteMode::Alpha;
};

// Multiplies the source by each matte in turn. All must be in the working format and have the same size.
Result<Picture, GpuResourceError> apply_track_mattes(const Compositor& compositor, const Picture& source,
                                                     std::span<const TrackMatte> mattes);

}  // namespace stage
