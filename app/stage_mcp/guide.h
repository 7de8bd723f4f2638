// How to work with the stage, in eight topics.
#pragma once

#include "stage_session/tool.h"

namespace app {

// The names of the topics, in order.
std::vector<std::string_view> guide_topics();

}  // namespace app
