// What the library's questions to models have cost.
#pragma once

#include "base/json/record.h"
#include "video_store/query.h"

namespace app {

// One row of claude_calls. A new column has to be added here, in the SELECT and read_row of
// list_video_usage, and in json_record below.
struct VideoUsageCall {
    int64_t id = 0;
    // ModelUsage is grouped by "model", not by "requested".
    std::string step, label, via, requested, model;
    int64_t input = 0, output = 0, cache_read = 0, cache_write = 0;  // tokens
    // Searches are also summed up for each model, while fetches appear only here.
    int64_t web_search = 0, web_fetch = 0;
    double cost = 0;  // US dollars
    int64_t turns = 0, duration_ms = 0;
    bool web = false;
    // Empty if the column is NULL, which differs from an empty text. Calls with an error still
    // count in the sums, since sum_model_usage doesn't filter them out.
    std::optional<std::string> error;
    // Sorts the list; calls with equal times follow their IDs.
    int64_t created_at = 0;
    // Costs are compared exactly, so expected values should be sums that a double can hold, such
    // as 0.5 + 1 = 1.5.
    bool operator==(const VideoUsageCall&) const = default;
};
// Oldest first. An empty ID returns questions that weren't about a video.
VideoAnswer<std::vector<VideoUsageCall>> list_video_usage(Database& database, const std::string& job);

// The sums of all calls that share one model. A model without calls has no entry.
struct ModelUsage {
    std::string model;
    // "calls" is the number of rows, and the others add up the columns of the same name.
    int64_t calls = 0, input = 0, output = 0, cache_read = 0, cache_write = 0, web_search = 0;
    // Also decides the order of the list, from the highest sum to the lowest.
    double cost = 0;
    bool operator==(const ModelUsage&) const = default;
};
// Most expensive first.
VideoAnswer<std::vector<ModelUsage>> sum_model_usage(Database& database);

// The pointer only selects the overload by its type, and its value isn't used. "error" is the one
// member that may be empty, so it alone is marked Always.
constexpr auto json_record(VideoUsageCall*) {
    using stage::json_member, stage::Required, stage::Always;
    // The JSON names are separate strings, so renaming a member in C++ doesn't change what readers
    // of the JSON see.
    return stage::json_members("VideoUsageCall", json_member<&VideoUsageCall::id>("id", Required),
                               json_member<&VideoUsageCall::step>("step", Required),
                               json_member<&VideoUsageCall::label>("label", Required),
                               json_member<&VideoUsageCall::via>("via", Required),
                               json_member<&VideoUsageCall::requested>("requested", Required),
                               json_member<&VideoUsageCall::model>("model", Required),
                               json_member<&VideoUsageCall::input>("input", Required),
                               json_member<&VideoUsageCall::output>("output", Required),
                               json_member<&VideoUsageCall::cache_read>("cache_read", Required),
                               json_member<&VideoUsageCall::cache_write>("cache_write", Required),
                               json_member<&VideoUsageCall::web_search>("web_search", Required),
                               json_member<&VideoUsageCall::web_fetch>("web_fetch", Required),
                               json_member<&VideoUsageCall::cost>("cost", Required),
                               json_member<&VideoUsageCall::turns>("turns", Required),
                               json_member<&VideoUsageCall::duration_ms>("duration_ms", Required),
                               json_member<&VideoUsageCall::web>("web", Required),
                               json_member<&VideoUsageCall::error>("error", Always),
                               json_member<&VideoUsageCall::created_at>("created_at", Required));
}
// Has no member that may be empty, so all are Required.
constexpr auto json_record(ModelUsage*) {
    using stage::json_member, stage::Required;
    return stage::json_members("ModelUsage", json_member<&ModelUsage::model>("model", Required),
                               json_member<&ModelUsage::calls>("calls", Required),
                               json_member<&ModelUsage::input>("input", Required),
                               json_member<&ModelUsage::output>("output", Required),
                               json_member<&ModelUsage::cache_read>("cache_read", Required),
                               json_member<&ModelUsage::cache_write>("cache_write", Required),
                               json_member<&ModelUsage::web_search>("web_search", Required),
                               json_member<&ModelUsage::cost>("cost", Required));
}

}  // namespace app
