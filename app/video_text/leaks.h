// What must not stay in texts that leave this computer.
#pragma once

#include "base/json/value.h"
#include "video_text/hidden_names.h"

namespace app {

// A warning for each place of `document` that names the videos' site, a broadcast or a hidden name, with its
// path and what stands there; at most 60, the same words once.
std::vector<std::string> find_dataset_leaks(const stage::JsonValue& document,
                                            const HiddenNameFilter& hidden_names);

}  // namespace app
