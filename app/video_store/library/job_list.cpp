/*
 * Builds the library's list from one large query, adds the marks learned about each job, and then
 * finds failed jobs that were replaced. It also looks up whether a video was already added. Both
 * compare videos by the same key, so different addresses of one YouTube video count as equal. At
 * the program's start, a worker makes the list once in advance.
 */
#include "video_store/library/job_list.h"

#include <unordered_set>

#include "base/json/member.h"
#include "system/workers.h"
#include "video_store/channels/addresses.h"
#include "video_store/job_rows.h"
#include "video_store/known_texts.h"
#include "video_store/library/marks.h"

namespace app {

using namespace stage;

namespace {

// The columns must stay in the order in which video_job_list_row reads them. Costs are summed by
// job before the join, or a job would appear once for each call. COALESCE supplies values for jobs
// without rows in the joined tables.
constexpr std::string_view list_query = R"(
SELECT j.id, j.title, j.created_at, j.done, j.error, j.label, j.step,
  (SELECT COUNT(*) FROM video_items i WHERE i.job_id = j.id),
  COALESCE(e.state, 'idle'), COALESCE(e.label, ''), j.channel, j.source,
  COALESCE(c.cost, 0), COALESCE(c.tokens, 0), j.domain, j.user_tags, COALESCE(l.built_at, 0), j.notes
FROM video_jobs j LEFT JOIN video_enrich e ON e.job_id = j.id
  LEFT JOIN local_videos l ON l.job_id = j.id
  LEFT JOIN (SELECT job_id, SUM(cost) AS cost, SUM(input + output + cache_read + cache_write) AS tokens
             FROM claude_calls GROUP BY job_id) c ON c.job_id = j.id
ORDER BY j.created_at DESC)";

VideoAnswer<VideoJobEntry> video_job_list_row(const SqlRow& row) {
    VideoJobEntry job;
    std::string tags, notes;
    TRY(read_row(row, job.id, job.title, job.created_at, job.done, job.error, job.label, job.step,
                 job.item_count, job.enrich_state, job.enrich_label, job.channel, job.source, job.cost,
                 job.tokens, job.domain, tags, job.local_at, notes));
    // Searches the stored JSON text as it is, since a mark may stand anywhere in a note.
    job.lacks_steps = tells_of_failure(notes);
    job.user_tags = read_video_tags(tags);
    return job;
}

// The same for all addresses of a video.
std::string video_key(const std::string& source) {
    return parse_youtube_video_id(source).value_or(source);
}

// Needs the newest job first. For a video that worked today and failed yesterday, only yesterday's
// job is marked. If both failed, the newer one stays unmarked.
void mark_replaced(std::vector<VideoJobEntry>& newest_first) {
    std::unordered_set<std::string> later;
    for (VideoJobEntry& job : newest_first) {
        // The key is inserted even if the job is already marked, because |= doesn't skip its right
        // side. Older jobs need it.
        job.replaced |= !later.insert(video_key(job.source)).second;
        job.replaced &= job.error.has_value();
    }
}

// Nobody waits for this. If it fails, the next call reports the error.
void read_first_list() {
    if (auto database = open_main_db()) (void)query_video_job_list(*database);
}

}  // namespace

const FolderLife video_store_life = {.start = [](App&) -> Result<void, std::string> {
    run_on_worker(read_first_list);
    return {};
}};

VideoAnswer<std::vector<VideoJobEntry>> query_video_job_list(Database& database) {
    std::vector<VideoJobEntry> jobs;
    std::vector<std::string> ids;
    for (const SqlRow& row : TRY(query_videos(database, list_query))) {
        jobs.push_back(TRY(video_job_list_row(row)));
        ids.push_back(jobs.back().id);
    }
    const auto marks = TRY(load_video_marks(database, ids));
    for (VideoJobEntry& job : jobs) {
        if (const auto at = marks.find(job.id); at != marks.end()) TRY(read_video_marks(*at->second, job));
    }
    // Must follow the marks, since it keeps a `replaced` that is already set, but only for failed
    // jobs.
    mark_replaced(jobs);
    return jobs;
}

// The keys can't be compared in SQL, so the rows are checked here, and the newest match wins. Jobs
// that are still running count too, as they have no error.
VideoAnswer<std::optional<std::string>> find_job_of_source(Database& database, std::string_view source,
                                                           int64_t since) {
    const std::string key = video_key(std::string(source));
    for (const SqlRow& row :
         TRY(query_videos(database,
                          "SELECT id, source, webpage_url FROM video_jobs WHERE error IS NULL AND "
                          "created_at >= ?1 ORDER BY created_at DESC",
                          {since}))) {
        std::string id, from, page;
        TRY(read_row(row, id, from, page));
        if (video_key(from) == key || video_key(page) == key) return id;
    }
    return std::nullopt;
}

}  // namespace app
