// The tools with which agents look at the film.
#pragma once

#include "stage_session/tool.h"

namespace app {

// One frame as a PNG.
ToolOutcome stage_frame(ToolCall& call);

}  // namespace app
