// Single facts in the rows of a job. A job without a row changes nothing.
#pragma once

#include "video_store/query.h"

namespace app {

struct NewVideoJob {
    std::string id, source;
    std::string dir;  // its folder
    int64_t created_at = 0;
    std::string domain = "auto";
    std::vector<std::string> tags = {};
};
// Its title is the source until a better one is known.
VideoAnswer<void> insert_video_job_row(Database& database, const NewVideoJob& job);

VideoAnswer<void> set_video_job_step(Database& database, const std::string& id, const std::string& step,
                                     const std::string& label);
VideoAnswer<void> set_video_job_title(Database& database, const std::string& id, const std::string& title);
VideoAnswer<void> set_video_job_tags(Database& database, const std::string& id,
                                     const std::vector<std::string>& tags);
VideoAnswer<std::vector<std::string>> load_video_job_tags(Database& database, const std::string& id);
// As the row has them.
std::vector<std::string> read_video_tags(const std::string& text);
// The analysis is over, well or with an error.
VideoAnswer<void> finish_video_job(Database& database, const std::string& id,
                                   const std::optional<std::string>& error, int64_t finished_at);

// "fashion" for a job without a row.
VideoAnswer<std::string> load_video_job_domain(Database& database, const std::string& id);
VideoAnswer<void> set_video_job_domain(Database& database, const std::string& id, const std::string& domain);
// For a job that has "auto", unless the user has chosen one meanwhile. The one that stands.
VideoAnswer<std::string> settle_video_job_domain(Database& database, const std::string& id,
                                                 const std::string& domain);

struct EnrichState {
    std::string state;  // "idle", "queued", "running", "done" or "error"
    std::string step = {}, label = {};
    std::optional<std::string> error = {};
};
// Makes the row when there is none. What was learned stays.
VideoAnswer<void> set_video_enrich_state(Database& database, const std::string& id, const EnrichState& state,
                                         int64_t now);

}  // namespace app
