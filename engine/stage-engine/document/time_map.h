// Which time of its source a layer shows: of a video, a sound or another artboard.
#pragma once

#include "stage-anim/sample/checked.h"
#include "stage-doc/records/records.h"
#include "stage-engine/error.h"

namespace stage {

struct LinearTime {
    double source_in = 0, speed = 1;
};

struct LayerTimeMapping {
    std::variant<LinearTime, CheckedChannel> map;  // the channel: source times at times of the timeline
    std::optional<TimeRange> loop = {};            // in source time; never empty
    bool frame_blending = false;
};

// From two number properties of the layer.
Result<LinearTime, EngineError> read_linear_time(const DocLayer& layer, std::string_view source_in,
                                                 std::string_view speed);

// None when the layer sets no time properties.
Result<std::optional<LayerTimeMapping>, EngineError> read_layer_time_props(const DocLayer& layer);

// Of the timeline that holds the layer: the layer's start, and the time. The loop isn't applied.
Result<double, EngineError> compute_layer_source_time(const LayerTimeMapping& mapping, double layer_start,
                                                      double time);
// The same within the loop: the moment of the source that is seen. It is never negative.
Result<double, EngineError> compute_shown_source_time(const LayerTimeMapping& mapping, double layer_start,
                                                      double time);

}  // namespace stage
