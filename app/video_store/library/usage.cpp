/*
 * Reads the recorded calls to models, either one by one for a job or summed up for each model.
 * Values are read by position, so each SELECT must list its columns in the order of the read_row
 * below it.
 */
#include "video_store/library/usage.h"

namespace app {

using namespace stage;

VideoAnswer<std::vector<VideoUsageCall>> list_video_usage(Database& database, const std::string& job) {
    std::vector<VideoUsageCall> calls;
    // The ID settles the order of calls that were recorded at the same time.
    for (const SqlRow& row : TRY(query_videos(database, R"(
SELECT id, step, label, via, requested, model, input, output, cache_read, cache_write, web_search, web_fetch,
  cost, turns, duration_ms, web, error, created_at
FROM claude_calls WHERE job_id = ?1 ORDER BY created_at, id)",
                                              {job}))) {
        VideoUsageCall& call = calls.emplace_back();
        // One unreadable row fails the whole list, so no partial result is returned.
        TRY(read_row(row, call.id, call.step, call.label, call.via, call.requested, call.model, call.input,
                     call.output, call.cache_read, call.cache_write, call.web_search, call.web_fetch,
                     call.cost, call.turns, call.duration_ms, call.web, call.error, call.created_at));
    }
    return calls;
}

VideoAnswer<std::vector<ModelUsage>> sum_model_usage(Database& database) {
    std::vector<ModelUsage> models;
    // Covers the calls of all jobs and those without one. An empty table has no groups and gives
    // an empty list.
    for (const SqlRow& row : TRY(query_videos(database, R"(
SELECT model, COUNT(*), SUM(input), SUM(output), SUM(cache_read), SUM(cache_write), SUM(web_search), SUM(cost)
FROM claude_calls GROUP BY model ORDER BY SUM(cost) DESC)"))) {
        ModelUsage& sum = models.emplace_back();
        TRY(read_row(row, sum.model, sum.calls, sum.input, sum.output, sum.cache_read, sum.cache_write,
                     sum.web_search, sum.cost));
    }
    return models;
}

}  // namespace app
