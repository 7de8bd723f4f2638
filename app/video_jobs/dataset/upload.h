// Makes the knowledge about videos searchable in the product's own service.
#pragma once

#include "command/command.h"
#include "video_store/jobs.h"

namespace app {

constexpr int upload_version = 6;  // of uploaded documents; pages offer to replace older ones

// Returns how many texts the service has for the video. The result is recorded with the video's data.
VideoAnswer<int64_t> upload_video(App& app, const std::string& id, JobState state = JobState::Finished);
// Uploads the video again after a change if the user is logged in. Failures are only logged.
void renew_upload(App& app, const std::string& id, JobState state = JobState::Finished);

struct UploadError {
    std::string id, error;
    bool operator==(const UploadError&) const = default;
};
constexpr auto json_record(UploadError*) {
    using stage::json_member, stage::Required;
    return stage::json_members("UploadError", json_member<&UploadError::id>("id", Required),
                               json_member<&UploadError::error>("error", Required));
}
struct UploadReport {
    uint64_t ok = 0;     // number of videos
    int64_t chunks = 0;  // number of their texts
    std::vector<UploadError> errors = {};
};
constexpr auto json_record(UploadReport*) {
    using R = UploadReport;
    using stage::json_member, stage::Required;
    return stage::json_members("UploadReport", json_member<&R::ok>("ok", Required),
                               json_member<&R::chunks>("chunks", Required),
                               json_member<&R::errors>("errors", Required));
}
// Uploads one after another.
VideoAnswer<UploadReport> upload_videos(App& app, const std::vector<std::string>& ids);

struct UploadedSearch {
    std::string query, domain, category, kind;  // empty means any, except for `query`
};
// Returns the service's results unchanged, or null if there are none.
VideoAnswer<stage::JsonValue> search_uploaded_videos(App& app, const UploadedSearch& search);

}  // namespace app
