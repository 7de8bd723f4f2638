// Products in fashion videos: the steps of a job, and work on the whole library.
#pragma once

#include "agents/question/ai_client.h"
#include "video_jobs/context.h"
#include "video_steps/learned.h"

namespace app {

// Finds the products' places in the video's pictures, adds them to its record, and cuts the products out into
// "crops".
VideoAnswer<void> cut_products_out(const VideoJobContext& job, const AiClient& client, LearnedVideo& video,
                                   const VideoReport& report);

// Returns what the web says about the products, by their keys, and downloads pictures from shops.
VideoAnswer<stage::JsonValue> check_products(const VideoJobContext& job, const AiClient& client,
                                             const LearnedVideo& video, const VideoReport& report);

// Explains terms that occur in the dictionary's own entries, using the web. Returns how many entries are new.
VideoAnswer<size_t> expand_dictionary(App& app);

struct LookStatus {
    uint64_t missing = 0, total = 0;
};
constexpr auto json_record(LookStatus*) {
    using stage::json_member, stage::Required;
    return stage::json_members("LookStatus", json_member<&LookStatus::missing>("missing", Required),
                               json_member<&LookStatus::total>("total", Required));
}
VideoAnswer<LookStatus> look_status();

struct LookCounts {
    uint64_t done = 0, total = 0, empty = 0;
};
constexpr auto json_record(LookCounts*) {
    using stage::json_member, stage::Required;
    return stage::json_members("LookCounts", json_member<&LookCounts::done>("done", Required),
                               json_member<&LookCounts::total>("total", Required),
                               json_member<&LookCounts::empty>("empty", Required));
}
// Describes all products without a description by a photo. Reports progress by "video-look-progress".
VideoAnswer<LookCounts> fill_looks(App& app);

}  // namespace app
