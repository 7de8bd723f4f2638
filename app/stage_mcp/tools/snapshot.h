// Takes a picture of a part of the editor, for agents that want to see it.
#pragma once

#include <array>

#include "command/command.h"
#include "stage-core/pixels.h"

namespace app {

// Left, top, width and height in the page.
using PageRect = std::array<double, 4>;

// The longer side gets 1600 pixels, but nothing is enlarged by more than half. Returns nothing if the
// rectangle can't be part of a page.
std::optional<stage::FrameSize> snapshot_size(const PageRect& rect);

// Returns a JPEG as base64.
Answer<std::string> stage_editor_snapshot(Caller& caller, const PageRect& rect);

}  // namespace app
