// Decides which videos are advertisements, and stores this as `ad`. The user's choice comes first, then the
// site's own label, then a model's opinion.
#pragma once

#include "video_jobs/context.h"
#include "video_store/jobs.h"

namespace app {

// Asks the site. Returns the judgement that is valid, or nothing if it isn't known.
std::optional<bool> check_paid_promotion_flag(const std::string& id, JobState state = JobState::Finished);

struct AdCounts {
    uint64_t checked = 0, ads = 0;
};
constexpr auto json_record(AdCounts*) {
    using stage::json_member, stage::Required;
    return stage::json_members("AdCounts", json_member<&AdCounts::checked>("checked", Required),
                               json_member<&AdCounts::ads>("ads", Required));
}
// Checks all videos without a judgement.
VideoAnswer<AdCounts> detect_ads(App& app);

VideoAnswer<void> set_ad(const std::string& id, bool is_ad);

}  // namespace app
