// What a document holds that this engine can't draw: such a document stays valid, but shows nothing, or,
// where layers do to each other what can't be combined, nothing as long as they show.
#pragma once

#include <filesystem>

#include "stage-doc/session/session.h"
#include "stage-engine/error.h"
#include "stage-sim/setup/build.h"

namespace stage {

// All findings are errors, always in the same order.
Issues list_unsupported_features(const DocVersion& document, const std::filesystem::path& folder);

// For whoever draws all frames between the two times (seconds), before the first one: the first combination
// that would stop one of them.
Result<void, EngineError> check_shown_combinations(const DocVersion& document, const TimeRange& shown);

// In place of SimContext::picture: particles can't take their colours from a layer yet.
Result<LinearPicture, SimError> cpu_colour_source_unsupported(std::string_view layer);

}  // namespace stage
