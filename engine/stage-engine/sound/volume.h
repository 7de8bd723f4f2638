// The volume keys of a layer as points of the sound's own time.
#pragma once

#include "stage-engine/sound/segments.h"

namespace stage {

// The document's samples from the sound's first to its last.
struct SampleSpan {
    int64_t first = 0, end = 0;
};

// `parents` lead from the document to the artboard of the layer, in whose time the keys stand.
Result<std::vector<VolumePoint>, EngineError> build_volume_curve(const CheckedChannel& volume,
                                                                 const TimeSegments& parents,
                                                                 const SampleSpan& sound);

}  // namespace stage
