// Converts the volume keys of a layer to points in the sound's own time.
#pragma once

#include "stage-engine/sound/segments.h"

namespace stage {

// The samples of the document during which the sound is heard.
struct SampleSpan {
    int64_t first = 0, end = 0;
};

// `parents` lead from the document to the layer's artboard, whose time the keys use.
Result<std::vector<VolumePoint>, EngineError> build_volume_curve(const CheckedChannel& volume,
                                                                 const TimeSegments& parents,
                                                                 const SampleSpan& sound);

}  // namespace stage
