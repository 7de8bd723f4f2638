// Times of the document to times of a sound, through layers, loops and artboards within artboards: lists of
// pieces in which one runs evenly along the other.
#pragma once

#include "stage-engine/document/time_map.h"
#include "stage-media/audio/clip.h"

namespace stage {

using TimeSegments = std::vector<TimeSegment>;

// Nothing shorter than a sample is kept.
Result<void, EngineError> push_time_segment(TimeSegments& segments, const TimeSegment& segment);

struct SoundLayer {
    double start = 0;   // of the layer itself
    TimeRange visible;  // what the groups around it leave of its range
    const LayerTimeMapping& mapping;
};
// `parent` leads to the time of the layer's artboard, the result to the layer's source.
Result<void, EngineError> map_segment_through_layer(TimeSegments& segments, const TimeSegment& parent,
                                                    const SoundLayer& layer);

// A looped piece as one piece for each round.
Result<void, EngineError> unroll_loops(TimeSegments& segments, const TimeSegment& looped);

// The interpolation between the keys around a time. None outside the keys.
const Interp* interp_at(const CheckedChannel& channel, double time);

}  // namespace stage
