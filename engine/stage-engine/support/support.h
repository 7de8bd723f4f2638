// What a document holds that this engine can't draw: such a document stays valid, but shows nothing.
#pragma once

#include <filesystem>

#include "stage-doc/session/session.h"
#include "stage-sim/build.h"

namespace stage {

// All findings are errors, always in the same order.
Issues list_unsupported_features(const DocVersion& document, const std::filesystem::path& folder);

// In place of SimContext::picture: particles can't take their colours from a layer yet.
Result<LinearPicture, SimError> cpu_colour_source_unsupported(std::string_view layer);

}  // namespace stage
