// Analyses a job's pictures again, as thoroughly as the user wants.
#pragma once

#include "video_jobs/context.h"

namespace app {

// Waits until the job is available, and then for the model. Returns the record, which is also stored.
VideoAnswer<stage::JsonValue> analyze_job_frames(App& app, const std::string& id, const ScanRange& range);

// Returns an earlier result that was based on more pictures, since a clean-up leaves only a few.
VideoAnswer<std::optional<stage::JsonValue>> find_fuller_scan(const std::string& id,
                                                              const stage::JsonValue& job,
                                                              const ScanFrameSet& set);

}  // namespace app
