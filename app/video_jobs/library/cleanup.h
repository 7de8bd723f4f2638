// Space that the library gives back: media of videos of which all was learned, and of failed ones that the
// user puts away.
#pragma once

#include "video_jobs/context.h"
#include "video_store/library/media_files.h"

namespace app {

// What a clean-up would remove now, and what it has removed. Jobs on which somebody works are left alone.
VideoAnswer<CleanupSummary> preview_cleanup(App& app);
VideoAnswer<CleanupSummary> run_cleanup(App& app);

// The library's list folds them, and their media go. Videos that haven't failed stay as they are.
VideoAnswer<void> put_failed_videos_away(App& app, const std::vector<std::string>& ids);

}  // namespace app
