// Chooses the pictures for a model.
#pragma once

#include "agents/question/one_shot.h"

namespace app {

// Chooses evenly from the `count` stills of a job, one per second, and skips missing ones. "{}" in the label
// is replaced with the second.
std::vector<ReferenceImage> pick_even_frames(const std::filesystem::path& frames, uint64_t count,
                                             uint64_t most, std::string_view label);
// Takes the number of stills from the job's record.
std::vector<ReferenceImage> pick_even_frames(const stage::JsonValue& job, uint64_t most,
                                             std::string_view label);

}  // namespace app
