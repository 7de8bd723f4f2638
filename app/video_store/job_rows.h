// Reads and changes single columns of a job's row. Nothing happens if the job has no row.
#pragma once

#include "video_store/query.h"

namespace app {

struct NewVideoJob {
    std::string id, source;
    std::string dir;  // the job's folder
    int64_t created_at = 0;
    std::string domain = "auto";
    std::vector<std::string> tags = {};
};
// The source serves as title until a better one is known.
VideoAnswer<void> insert_video_job_row(Database& database, const NewVideoJob& job);

VideoAnswer<void> set_video_job_step(Database& database, const std::string& id, const std::string& step,
                                     const std::string& label);
VideoAnswer<void> set_video_job_title(Database& database, const std::string& id, const std::string& title);
VideoAnswer<void> set_video_job_tags(Database& database, const std::string& id,
                                     const std::vector<std::string>& tags);
VideoAnswer<std::vector<std::string>> load_video_job_tags(Database& database, const std::string& id);
// Reads the tags as they are stored in the row.
std::vector<std::string> read_video_tags(const std::string& text);
// Records the end of the analysis, whether it succeeded or failed.
VideoAnswer<void> finish_video_job(Database& database, const std::string& id,
                                   const std::optional<std::string>& error, int64_t finished_at);

// Returns "fashion" if the job has no row.
VideoAnswer<std::string> load_video_job_domain(Database& database, const std::string& id);
VideoAnswer<void> set_video_job_domain(Database& database, const std::string& id, const std::string& domain);
// Sets the kind of a job that has "auto", unless the user has chosen one meanwhile. Returns the one that is
// valid.
VideoAnswer<std::string> settle_video_job_domain(Database& database, const std::string& id,
                                                 const std::string& domain);

struct EnrichState {
    std::string state;  // "idle", "queued", "running", "done" or "error"
    std::string step = {}, label = {};
    std::optional<std::string> error = {};
};
// Creates the row if necessary. What was learned is kept.
VideoAnswer<void> set_video_enrich_state(Database& database, const std::string& id, const EnrichState& state,
                                         int64_t now);

}  // namespace app
