// Limits for single settings. Errors are the texts to show.
#pragma once

#include "stage-core/limits.h"
#include "stage-doc/records/records.h"

namespace stage {

constexpr double max_document_time = 86400;         // seconds
constexpr uint64_t max_next_id = 1000000000000000;  // 10 to the power of 15

// Ranges must be longer than this, in seconds.
constexpr double min_span = 1e-6;

// Whether a time is between 0 and 86400 seconds; -0 counts as 0.
constexpr bool is_document_time(double time) {
    return time >= 0 && time <= max_document_time;
}

// Checks the range of a scene or layer: it must be within the document's time and must not be empty.
Result<void, std::string> check_range(TimeRange range);
Result<void, std::string> check_background(Rgba color);
Result<void, std::string> check_optics_settings(const OpticsSettings& optics);
Result<void, std::string> check_layer_meta(const LayerMeta& meta);

}  // namespace stage
