// Brings the index in line with what was learned of the videos.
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
    uint64_t videos = 0, embedded = 0, removed = 0;  // the latter two are chunks
    std::vector<LocalBuildError> errors = {};        // of videos that have nothing to search yet
};
constexpr auto json_record(LocalBuildReport*) {
    using R = LocalBuildReport;
    using stage::json_member, stage::Required;
    return stage::json_members("LocalBuildReport", json_member<&R::videos>("videos", Required),
                               json_member<&R::embedded>("embedded", Required),
                               json_member<&R::removed>("removed", Required),
                               json_member<&R::errors>("errors", Required));
}

// Of those jobs, or of all that are known. Only new texts go to the vector tool. Tells of its steps by
// "video-local-progress".
VideoAnswer<LocalBuildReport> build_local_index(App& app, const std::optional<std::vector<std::string>>& ids);

}  // namespace app
