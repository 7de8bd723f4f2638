// Summarises viewers' comments on the library's videos, and stores them as `comments`.
#pragma once

#include "video_jobs/context.h"
#include "video_store/jobs.h"

namespace app {

// Returns what was stored, or null if the video is from another site. If it fails, earlier comments are kept.
VideoAnswer<stage::JsonValue> summarize_video_comments(App& app, const std::string& id,
                                                       JobState state = JobState::Finished);

struct CommentCounts {
    uint64_t done = 0, failed = 0;
};
constexpr auto json_record(CommentCounts*) {
    using stage::json_member, stage::Required;
    return stage::json_members("CommentCounts", json_member<&CommentCounts::done>("done", Required),
                               json_member<&CommentCounts::failed>("failed", Required));
}
// Processes all videos without comments, one after another. Failures are recorded and not tried again.
VideoAnswer<CommentCounts> fetch_missing_comments(App& app);

}  // namespace app
