// Finds things in texts that must not leave this computer.
#pragma once

#include "base/json/value.h"
#include "video_text/hidden_names.h"

namespace app {

// Returns a warning for each text in `document` that mentions the videos' site, a broadcast or a hidden name,
// with its path and an excerpt. There are at most 60, and the same words are reported once.
std::vector<std::string> find_dataset_leaks(const stage::JsonValue& document,
                                            const HiddenNameFilter& hidden_names);

}  // namespace app
