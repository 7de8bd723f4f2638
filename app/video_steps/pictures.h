// Which pictures a model gets to see.
#pragma once

#include "agents/question/one_shot.h"

namespace app {

// Spread over the stills of a job's `frames`, of which there are `count`: one a second. Missing ones are left
// out. "{}" of the label is the second.
std::vector<ReferenceImage> pick_even_frames(const std::filesystem::path& frames, uint64_t count,
                                             uint64_t most, std::string_view label);
// The same with what a job's record says of them.
std::vector<ReferenceImage> pick_even_frames(const stage::JsonValue& job, uint64_t most,
                                             std::string_view label);

}  // namespace app
