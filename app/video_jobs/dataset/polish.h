// The last look at a video before it becomes knowledge, stored as `final`, `neutral_title` and `skips`.
#pragma once

#include "video_jobs/context.h"
#include "video_store/jobs.h"

namespace app {

// How many facts aren't worth keeping.
VideoAnswer<size_t> polish_final_dataset(App& app, const std::string& id,
                                         JobState state = JobState::Finished);
// How many lines of the transcript teach nothing.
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
// All videos that lack one of the two, some at once. "video-final-progress" tells the pages how far it is.
VideoAnswer<FinalPolishReport> polish_final_datasets(App& app);

}  // namespace app
