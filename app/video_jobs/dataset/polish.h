// Cleans up what was learned from a video before it becomes knowledge. The results are stored as `final`,
// `neutral_title` and `skips`.
#pragma once

#include "video_jobs/context.h"
#include "video_store/jobs.h"

namespace app {

// Returns how many facts aren't worth keeping.
VideoAnswer<size_t> polish_final_dataset(App& app, const std::string& id,
                                         JobState state = JobState::Finished);
// Returns how many lines of the transcript teach nothing.
VideoAnswer<size_t> mark_transcript_skips(App& app, const std::string& id,
                                          JobState state = JobState::Finished);

struct FinalPolishReport {
    uint64_t done = 0, dropped = 0, marked = 0, errors = 0;
};
constexpr auto json_record(FinalPolishReport*) {
    using R = FinalPolishReport;
    using stage::json_member, stage::Required;
    return stage::json_members("FinalPolishReport", json_member<&R::done>("done", Required),
                               json_member<&R::dropped>("dropped", Required),
                               json_member<&R::marked>("marked", Required),
                               json_member<&R::errors>("errors", Required));
}
// Processes all videos that lack one of the two, several at a time. Pages are informed by
// "video-final-progress".
VideoAnswer<FinalPolishReport> polish_final_datasets(App& app);

}  // namespace app
