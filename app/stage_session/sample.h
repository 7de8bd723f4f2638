// Reads the values of the open film's properties at a given time.
#pragma once

#include "stage_session/session.h"

namespace app {

// Returns the values of all animated properties of a layer or part, by name. Returns nothing for unknown ids.
// `seconds` is the time of its artboard.
stage::Result<stage::JsonValue, std::string> sample_target(const DocumentSnapshot& snapshot,
                                                           uint64_t revision, const std::string& target,
                                                           double seconds);

}  // namespace app
