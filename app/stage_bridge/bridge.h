// The drawing thread as the rest of the program sees it: requests go in, frames come out. It alone uses the GPU
// and holds the prepared document. The first request starts it.
#pragma once

#include <condition_variable>
#include <deque>

#include "stage_output/output.h"

namespace app {

class StageBridge;

// Which moment of the film, and whether the document must still be the one of a revision.
struct FrameAt {
    int64_t frame = 0;
    std::optional<uint64_t> revision = {};
};
using FrameSelector = std::variant<FrameAt, double>;  // or seconds

// A frame as a PNG, at a scale of at most 1. Waits up to a minute.
ToolResult<std::string> stage_request_frame(App& app, FrameSelector at, bool final_quality, double scale);

// Puts an export into the thread's queue. False when the thread is gone: the job then counts as failed.
bool queue_stage_output(App& app, std::shared_ptr<StageOutputJob> job);

// Sends the thread its first request, so that device and document are ready when the page is.
void refresh_stage(App& app);

// The viewer's commands: stage_attach, stage_configure, stage_play, …
extern const std::span<const CommandRow> stage_viewer_commands;

}  // namespace app
