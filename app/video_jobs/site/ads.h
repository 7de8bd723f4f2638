// Which of the library's videos advertise, stored as `ad`. What the user says stands above all, then what the
// site says of itself, then a model.
#pragma once

#include "video_jobs/context.h"
#include "video_store/jobs.h"

namespace app {

// Asks the site. What stands then; none where nobody knows.
std::optional<bool> check_paid_promotion_flag(const std::string& id, JobState state = JobState::Finished);

struct AdCounts {
    uint64_t checked = 0, ads = 0;
};
constexpr auto json_record(AdCounts*) {
    using stage::json_member, stage::Required;
    return stage::json_members("AdCounts", json_member<&AdCounts::checked>("checked", Required),
                               json_member<&AdCounts::ads>("ads", Required));
}
// All videos that weren't judged yet.
VideoAnswer<AdCounts> detect_ads(App& app);

VideoAnswer<void> set_ad(const std::string& id, bool is_ad);

}  // namespace app
