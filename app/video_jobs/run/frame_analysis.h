// A job's pictures looked at anew, as closely as the user wants.
#pragma once

#include "video_jobs/context.h"

namespace app {

// Waits until the job is free, and then for the model. The record, which is also stored.
VideoAnswer<stage::JsonValue> analyze_job_frames(App& app, const std::string& id, const ScanRange& range);

// What was seen in a job's pictures when there were more of them: a clean-up leaves only a few.
VideoAnswer<std::optional<stage::JsonValue>> find_fuller_scan(const std::string& id,
                                                              const stage::JsonValue& job,
                                                              const ScanFrameSet& set);

}  // namespace app
