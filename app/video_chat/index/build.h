// Updates the index after something was learned about the videos.
#pragma once

#include "command/command.h"
#include "video_store/query.h"

namespace app {

struct LocalBuildError {
    std::string id, error;
    bool operator==(const LocalBuildError&) const = default;
};
constexpr auto json_record(LocalBuildError*) {
    using stage::json_member, stage::Required;
    return stage::json_members("LocalBuildError", json_member<&LocalBuildError::id>("id", Required),
                               json_member<&LocalBuildError::error>("error", Required));
}

struct LocalBuildReport {
    uint64_t videos = 0, embedded = 0, removed = 0;  // the last two count chunks
    std::vector<LocalBuildError> errors = {};        // videos that have nothing to search yet
};
constexpr auto json_record(LocalBuildReport*) {
    using R = LocalBuildReport;
    using stage::json_member, stage::Required;
    return stage::json_members("LocalBuildReport", json_member<&R::videos>("videos", Required),
                               json_member<&R::embedded>("embedded", Required),
                               json_member<&R::removed>("removed", Required),
                               json_member<&R::errors>("errors", Required));
}

// Updates these jobs, or all. Only new texts are sent to the vector tool. Reports progress by
// "video-local-progress".
VideoAnswer<LocalBuildReport> build_local_index(App& app, const std::optional<std::vector<std::string>>& ids);

}  // namespace app
