// A moving picture that needs no document. It shows whether frames arrive, in which order, and how late.
#pragma once

#include "stage_bridge/thread.h"

namespace app {

// Draws the frame's number in binary at the top left. Drafts have an orange corner.
StageResult<stage::RenderedFrame> render_test_pattern(DrawingThreadState& state, int64_t frame,
                                                      bool final_quality);

// Returns the size of a draft: scaled, with even sides.
stage::FrameSize pattern_draft_size(stage::FrameSize size, float scale);

}  // namespace app
