// Finds the time of its source that a layer shows. The source may be a video, a sound or another artboard.
#pragma once

#include "stage-anim/sample/checked.h"
#include "stage-doc/records/records.h"
#include "stage-engine/error.h"

namespace stage {

struct LinearTime {
    double source_in = 0, speed = 1;
};

struct LayerTimeMapping {
    std::variant<LinearTime, CheckedChannel> map;  // a channel has source times at times of the timeline
    std::optional<TimeRange> loop = {};            // in source time; never empty
    bool frame_blending = false;
};

// Reads it from two number properties of the layer.
Result<LinearTime, EngineError> read_linear_time(const DocLayer& layer, std::string_view source_in,
                                                 std::string_view speed);

// Returns nothing if the layer sets no time properties.
Result<std::optional<LayerTimeMapping>, EngineError> read_layer_time_props(const DocLayer& layer);

// The layer's start and the time are those of the timeline that contains the layer. The loop isn't applied.
Result<double, EngineError> compute_layer_source_time(const LayerTimeMapping& mapping, double layer_start,
                                                      double time);
// The same with the loop applied: the time of the source that is visible. Never negative.
Result<double, EngineError> compute_shown_source_time(const LayerTimeMapping& mapping, double layer_start,
                                                      double time);
// The time in which the layer's own keys count: that of its source if it is drawn, otherwise the given one.
Result<double, EngineError> compute_key_time(const DocLayer& layer, double time);
bool has_keys_in_source_time(const LayerKind& kind);

}  // namespace stage
