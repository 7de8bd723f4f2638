// What viewers say of the library's videos, stored as `comments`.
#pragma once

#include "video_jobs/context.h"
#include "video_store/jobs.h"

namespace app {

// What was stored; null for a video of another site. A failure leaves what was known.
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
// Of all videos that have none yet, one after the other. Those that fail are noted, and not tried again.
VideoAnswer<CommentCounts> fetch_missing_comments(App& app);

}  // namespace app
