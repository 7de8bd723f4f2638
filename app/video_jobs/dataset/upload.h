// What was learned of videos, in the search of the product's own service.
#pragma once

#include "command/command.h"
#include "video_store/jobs.h"

namespace app {

// How many texts it has there now. How it went is kept with what was learned of the video.
VideoAnswer<int64_t> upload_video(App& app, const std::string& id, JobState state = JobState::Finished);
// The same for whoever is logged in, once something else is known of the video. A failure is only logged.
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
    uint64_t ok = 0;     // videos
    int64_t chunks = 0;  // texts of theirs
    std::vector<UploadError> errors = {};
};
constexpr auto json_record(UploadReport*) {
    using R = UploadReport;
    using stage::json_member, stage::Required;
    return stage::json_members("UploadReport", json_member<&R::ok>("ok", Required),
                               json_member<&R::chunks>("chunks", Required),
                               json_member<&R::errors>("errors", Required));
}
// One after the other.
VideoAnswer<UploadReport> upload_videos(App& app, const std::vector<std::string>& ids);

struct UploadedSearch {
    std::string query, domain, category, kind;  // the latter three may be empty: any
};
// What is near it, as the service tells it; null when it tells nothing.
VideoAnswer<stage::JsonValue> search_uploaded_videos(App& app, const UploadedSearch& search);

}  // namespace app
