// Explains to agents how to work with the stage, in eight topics.
#pragma once

#include "stage_session/tool.h"

namespace app {

// Returns the names of the topics in order.
std::vector<std::string_view> guide_topics();

}  // namespace app
