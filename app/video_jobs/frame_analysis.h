// A job's pictures looked at anew, as closely as the user wants.
#pragma once

#include "video_jobs/context.h"

namespace app {

// Waits until the job is free, and then for the model. The record, which is also stored.
VideoAnswer<stage::JsonValue> analyze_job_frames(App& app, const std::string& id, const ScanRange& range);

}  // namespace app
