// Maps document times to times of a sound, through layers, loops and nested artboards. The map is a list of
// pieces, within which both run evenly.
#pragma once

#include "stage-engine/document/time_map.h"
#include "stage-media/audio/clip.h"

namespace stage {

using TimeSegments = std::vector<TimeSegment>;

// Pieces shorter than a sample are dropped.
Result<void, EngineError> push_time_segment(TimeSegments& segments, const TimeSegment& segment);

struct SoundLayer {
    double start = 0;   // of the layer itself
    TimeRange visible;  // the part of its range during which the groups around it exist
    const LayerTimeMapping& mapping;
};
// `parent` leads to the time of the layer's artboard, and the result to that of the layer's source.
Result<void, EngineError> map_segment_through_layer(TimeSegments& segments, const TimeSegment& parent,
                                                    const SoundLayer& layer);

// Replaces a looped piece with one piece for each round.
Result<void, EngineError> unroll_loops(TimeSegments& segments, const TimeSegment& looped);

// The interpolation between the keys around a time, or null outside the keys.
const Interp* interp_at(const CheckedChannel& channel, double time);

}  // namespace stage
