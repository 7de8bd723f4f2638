// Finds everything in a document that this engine can't draw. Such a document is still valid, but none of it
// can be shown. If the problem is a combination of things done to layers, only the frames with that
// combination can't be shown.
#pragma once

#include <filesystem>

#include "stage-doc/session/session.h"
#include "stage-engine/error.h"
#include "stage-sim/setup/build.h"

namespace stage {

// All issues are errors, and always in the same order.
Issues list_unsupported_features(const DocVersion& document, const std::filesystem::path& folder);

// For code that is about to draw all frames between two times, in seconds. Returns the first combination that
// would make one of them fail.
Result<void, EngineError> check_shown_combinations(const DocVersion& document, const TimeRange& shown);

// Replaces SimContext::picture, since particles can't take their colours from a layer yet.
Result<LinearPicture, SimError> cpu_colour_source_unsupported(std::string_view layer);

}  // namespace stage
