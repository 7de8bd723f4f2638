// The values that the open film's properties have at a moment.
#pragma once

#include "stage_session/session.h"

namespace app {

// Of all animated properties of a layer or part, by name; nothing of what isn't there. `seconds` is the time
// of its artboard.
stage::Result<stage::JsonValue, std::string> sample_target(const DocumentSnapshot& snapshot,
                                                           uint64_t revision, const std::string& target,
                                                           double seconds);

}  // namespace app
