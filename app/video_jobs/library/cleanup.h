// Frees disk space: removes media of videos from which everything was learned, and of failed ones that the
// user puts away.
#pragma once

#include "video_jobs/context.h"
#include "video_store/library/media_files.h"

namespace app {

// These return what a clean-up would remove now, and what it has removed. Jobs in use are skipped.
VideoAnswer<CleanupSummary> preview_cleanup(App& app);
VideoAnswer<CleanupSummary> run_cleanup(App& app);

// Hides them in the library's list and deletes their media. Ignores videos that haven't failed.
VideoAnswer<void> put_failed_videos_away(App& app, const std::vector<std::string>& ids);

}  // namespace app
