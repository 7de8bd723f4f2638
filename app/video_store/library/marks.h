// What the library's list shows of the data that was learned.
#pragma once

#include "video_store/kept.h"
#include "video_store/library/job_list.h"

namespace app {

// Returns a row for each job that has data. Each row is read only once.
VideoAnswer<Kept<SqlRow>::Values> load_video_marks(Database& database, const std::vector<std::string>& jobs);
// Call it after the job's data was written.
void forget_video_marks(const std::string& job);

VideoAnswer<void> read_video_marks(const SqlRow& marks, VideoJobEntry& to);

}  // namespace app
