// The tools with which agents look at the film, and at the editor.
#pragma once

#include "stage_session/tool.h"

namespace app {

// One frame as a PNG.
ToolOutcome stage_frame(ToolCall& call);

// What the editor's page answers: a picture of it, its timeline, its buttons, and drawing along with cursors.
ToolOutcome stage_screenshot(ToolCall& call);
ToolOutcome stage_timeline(ToolCall& call);
ToolOutcome stage_ui(ToolCall& call);
ToolOutcome stage_cursor(ToolCall& call);

}  // namespace app
